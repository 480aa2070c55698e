import { Rights } from "../../dev/server/rights";
import type { BusinessServer } from "../../dev/server/server";
import type { Value } from "../../dev/server/store/model";
import { Store } from "../../dev/server/store/store";

type Values = Readonly<Record<string, unknown>>;

/** What somebody did to a record: without values it was deleted. */
export interface Deed {
  /** The places of all deeds, here and at the server, are in the order in which they were done. */
  readonly place: number;
  readonly model: string;
  readonly id: string;
  readonly values: Values | null;
  readonly isNew?: boolean;
  /** The record with which it goes. */
  readonly owner?: string | null;
}

/** What happened at the server: by whom, and whether it was refused. */
export interface Written extends Deed {
  readonly by: "client" | "others";
  readonly isRefused?: boolean;
}

/** Keeps what the user did on the device, and all that was done at the server. */
export class History {
  readonly done: Deed[] = [];
  /** What of it the user has taken back since, or given up. */
  readonly takenBack = new Set<Deed>();
  readonly written: Written[] = [];
  private places = 0;
  /** Whoever writes at the server now. */
  private by: Written["by"] = "client";

  constructor(server: BusinessServer) {
    const { store, rights } = server;
    const { insert, update, delete: erase } = Store.prototype;
    store.insert = (model, values, asker) => {
      const row = insert.call(store, model, values, asker);
      this.write(model, String(row.Id), values, true);
      return row;
    };
    store.update = (model, where, values, asker) => {
      const count = update.call(store, model, where, values, asker);
      if (count > 0) for (const id of idsIn(where)) this.write(model, id, values);
      return count;
    };
    store.delete = (model, where, asker) => {
      try {
        const count = erase.call(store, model, where, asker);
        if (count > 0) for (const id of idsIn(where)) this.write(model, id, null);
        return count;
      } catch (error) {
        for (const id of idsIn(where)) this.refuse(model, id);
        throw error;
      }
    };
    rights.check = (user, model, right) => {
      if (right === "delete" && !rights.allow(user, model, right)) this.refuse(model, "all");
      Rights.prototype.check.call(rights, user, model, right);
    };
  }

  /** The record that is left of this one since others have merged it. */
  leftOf(id: string): string {
    const merge = this.written.findLast(
      ({ model, values }) => model === "DuplicatesHistory" && String(values?.OldRecordId).toLowerCase() === id,
    );
    return merge ? this.leftOf(String(merge.values?.NewRecordId).toLowerCase()) : id;
  }

  nextPlace(): number {
    return ++this.places;
  }

  /** Notes what the user has done. */
  add(deed: Omit<Deed, "place">, place = this.nextPlace()): void {
    this.done.push({ ...deed, place });
  }

  takeBack(ids: readonly unknown[]): void {
    for (const deed of this.done) if (ids.includes(deed.id)) this.takenBack.add(deed);
  }

  private write(model: string, id: string, values: Values | null, isNew = false): void {
    this.written.push({ place: ++this.places, by: this.by, model, id: id.toLowerCase(), values, isNew });
  }

  private refuse(model: string, id: string): void {
    this.written.push({
      place: ++this.places,
      by: this.by,
      model,
      id: id.toLowerCase(),
      values: null,
      isRefused: true,
    });
  }

  /** Does something at the server as others. */
  asOthers<T>(work: () => T): T {
    this.by = "others";
    try {
      return work();
    } finally {
      this.by = "client";
    }
  }
}

/** The identifiers that a condition names. */
function idsIn(condition: unknown): string[] {
  const { left, right } = condition as { left?: { path?: string }; right?: { value?: Value } };
  if (left?.path === "Id" && typeof right?.value === "string") return [right.value.toLowerCase()];
  return [];
}
