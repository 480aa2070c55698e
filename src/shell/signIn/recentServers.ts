import { buildSettings } from "#core/startup/buildSettings";
import type { WriteConfig } from "#data/models/savedRecord";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { isSilence, promised } from "#toolkit/answer";
import { Store } from "#toolkit/records/store";
import { formatText } from "#toolkit/text/format";

const model = systemModels.SysMobileServer;

/** The addresses at which the user has signed in before, the latest first. They are read once. */
export async function loadRecentServers(): Promise<Store> {
  if (model.Store) return model.Store;
  const store = Store.create({ model });
  model.Store = store;
  const query = { modelName: "SysMobileServer" as const, columns: ["Url"], isCancelable: false };
  const rows = await dataUtils
    .load({ ...query, orderByColumns: [{ column: "CreatedOn", orderType: "desc" }] })
    .catch((error) => {
      if (isSilence(error)) throw error;
      return [];
    });
  store.add(...rows);
  return store;
}

/** Remembers an address, unless it is known. Nobody waits for it, and the user can do without it. */
export async function addRecentServer(Url: string): Promise<void> {
  const store = await loadRecentServers();
  if (addressesIn(store).includes(Url)) return;
  const record = model.create({ Url });
  const queryConfig = QueryConfig.create({ modelName: model.getName(), isLogged: false });
  const save = promised((answers) => record.save({ ...(answers as WriteConfig), queryConfig, isCancelable: false }));
  await save.then(
    () => store.insert(0, record),
    () => {},
  );
}

export const addressesIn = (store: Store) => store.getRange().map((record) => String(record.get("Url") ?? ""));

/** The servers that a text may mean: a customer's site by its name, then those used before. */
export function suggestServers(text: string, recent: readonly string[]): string[] {
  const site = text.replace(/^https?:\/\//i, "");
  const isName = site !== "" && !/[./:]/.test(site);
  const known = recent.filter((address) => address.toLowerCase().includes(text.toLowerCase()));
  return [...new Set([...(isName ? [formatText(buildSettings.cloudAddressTemplate, site)] : []), ...known])];
}

/** Whether the list helps: a single address that stands in the field already doesn't. */
export function isWorthShowing(addresses: readonly string[], text: string): boolean {
  return addresses.length > 1 || (addresses.length === 1 && addresses[0]?.toLowerCase() !== text.toLowerCase());
}
