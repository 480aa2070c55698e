/*
 * Carries values to JSON and back by two recursive walks. On the way out, structures are reduced
 * to plain members, which an object may choose itself; on the way back, records are rebuilt from
 * the inside out, and a className in a record has an instance made by the registry. The walks
 * don't remember what they have visited, so a value must not contain itself.
 */
import { stringUtils } from "#core/texts/stringUtils";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { isDate } from "#toolkit/objects";

interface SelfDescribing {
  getSerializableObject?(ignoreClassProperty?: boolean): Record<string, unknown>;
}

/** Turns any value into JSON and back; objects of serializable classes come back as such. */
class Serializer extends Base {
  serialize(value: unknown): string {
    return JSON.stringify(this.getSerializableProperty(value));
  }

  /** Restores a JSON text or what was decoded from one. A text that can't be read is an error. */
  deserialize(value: unknown): unknown {
    return this.deserializeObjectProperty(typeof value === "string" ? JSON.parse(value) : value);
  }

  getSerializableProperty(value: unknown, ignoreClassProperty?: boolean): unknown {
    if (!isStructure(value)) return value;
    // What an object tells about itself may still hold other objects, so its members are walked as
    // well, with the same flag: class names are left out at any depth or at none.
    const source = (value as SelfDescribing).getSerializableObject?.(ignoreClassProperty) ?? value;
    if (Array.isArray(source)) return source.map((item) => this.getSerializableProperty(item, ignoreClassProperty));
    // A Base object that can't describe itself is written by its config, with no className added.
    const members = source instanceof Base ? source.getCurrentConfig() : source;
    return mapMembers(members, (member) => this.getSerializableProperty(member, ignoreClassProperty));
  }

  deserializeObjectProperty(value: unknown): unknown {
    // The form of the text alone decides: "2024-01-02T03:04:05Z" becomes a Date, while
    // "2024-01-02" stays text.
    if (typeof value === "string") return stringUtils.isDate(value) ? new Date(value) : value;
    if (Array.isArray(value)) return value.map((item) => this.deserializeObjectProperty(item));
    // Members come first, so the object is created from a config whose dates and nested objects
    // are already restored.
    return isStructure(value) ? this.getPropertyValue(this.deserializeObject(value)) : value;
  }

  deserializeObject(record: object): Record<string, unknown> {
    return mapMembers(record, (member) => this.deserializeObjectProperty(member));
  }

  /** The object that a record's "className" asks for, or the record. */
  getPropertyValue(record: Record<string, unknown>): unknown {
    const { className, ...config } = record;
    return className ? createByName(String(className), config) : record;
  }
}

function isStructure(value: unknown): value is object {
  // Dates count as plain values: they have no entries of their own, so walking one would leave {}
  // instead of its time.
  return typeof value === "object" && value !== null && !isDate(value);
}

function mapMembers(record: object, change: (member: unknown) => unknown): Record<string, unknown> {
  return Object.fromEntries(Object.entries(record).map(([name, member]) => [name, change(member)]));
}

export const serializer = singleton(Serializer, "Quovane.core.Serializer", { also: ["Quovane.Serializer"] });
