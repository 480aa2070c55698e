import { unreadable } from "./values";

/** What an address below the endpoint asks for. */
export interface Target {
  readonly model: string;
  readonly id?: string;
  /** A binary column, whose value has an address of its own. */
  readonly column?: string;
  readonly isCount: boolean;
  readonly options: ReadonlyMap<string, string>;
}

const form = /^(\w+)Collection(?:\(guid'([\da-fA-F-]{36})'\)(?:\/(\w+))?|(\/\$count\/?))?$/;

export function readAddress(address: string): Target {
  const [path = "", query = ""] = address.split(/\?(.*)/s);
  const found = form.exec(decode(path));
  if (!found) throw unreadable(`There is nothing at "${path}"`);
  const [, model = "", id, column, count] = found;
  return { model, id: id?.toLowerCase(), column, isCount: count !== undefined, options: readOptions(query) };
}

/** The options of a query, by name. A "+" stays one: only what is written with "%" is encoded. */
function readOptions(query: string): Map<string, string> {
  const pairs = query.split("&").map((pair) => pair.split(/=(.*)/s).map(decode));
  return new Map(pairs.map(([name = "", value = ""]) => [name, value]));
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    throw unreadable(`"${text}" is not encoded as it should be`);
  }
}
