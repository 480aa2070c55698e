import { Refusal } from "../../store/refusal";

/** An object of a request, of which nothing is known yet. */
export type Given = Readonly<Record<string, unknown>>;

export const unreadable = (message: string) => new Refusal("unreadable", message);

export function given(value: unknown, what: string): Given {
  if (typeof value === "object" && value !== null && !Array.isArray(value)) return value as Given;
  throw unreadable(`The ${what} is missing or no object`);
}

export function givenList(value: unknown, what: string): readonly unknown[] {
  if (Array.isArray(value)) return value;
  throw unreadable(`The ${what} are missing or no list`);
}

/** What a number of the request stands for. */
export function meaning<T>(meanings: Readonly<Record<number, T>>, value: unknown, what: string): T {
  const known = typeof value === "number" && Object.hasOwn(meanings, value) ? meanings[value] : undefined;
  if (known === undefined) throw unreadable(`There is no ${what} ${JSON.stringify(value)}`);
  return known;
}
