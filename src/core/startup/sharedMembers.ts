import { namespace, root } from "#toolkit/classes/registry";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";

/** What server modules, generated classes and the client's own parts share directly under the root namespace. */
root.Configuration = namespace("Quovane.configuration");
namespace("Quovane.sdk");
/** Model classes that server modules declare as system models. */
namespace("Quovane.configuration").SystemModels ??= [];

const shared: Record<string, () => unknown> = {
  /** What the page script that ran last says of its page. */
  LastLoadedPageData: () => ({}),
  /** System settings: code to text. */
  SysSettings: () => ({}),
  /** Names of the models that are imported as system lookups. */
  SysLookup: () => [],
  SystemModels: () => [],
  /** Images by their id, as Base64 text of a PNG. */
  IconsConfiguration: () => KeyedCollection.create(),
  /** True while the box of an uncaught error is open. */
  IsShowingError: () => false,
};
for (const [name, make] of Object.entries(shared)) root[name] ??= make();
