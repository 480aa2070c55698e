import { BaseStore } from "#data/stores/baseStore";
import { find, root } from "#toolkit/classes/registry";
import { Store } from "#toolkit/records/store";
import type { BaseModelClass } from "./baseModel";
import { defineModel } from "./modelFactory";
import { describe, otherModels, systemTables } from "./ownModels";
import type { ModelNamed } from "./typedRecords";

function defineAll<Name extends string>(table: Readonly<Record<Name, Parameters<typeof describe>[1]>>) {
  const classes = Object.keys(table).map((name) => [name, defineModel(describe(name, table[name as Name]))]);
  return Object.fromEntries(classes) as { [N in Name]: ModelNamed<N> };
}

/** The classes of the local system tables, by name and in their order. */
export const systemModels = defineAll(systemTables);

/** The client's further models; `Contact` and `Account` only until the server describes theirs: find those by name. */
export const builtInModels = defineAll(otherModels);

const standIns: readonly unknown[] = [builtInModels.Contact, builtInModels.Account];

/** The class of a model; none while one of the client's own stands in for it, which knows only a few of its columns. */
export function findDescribed(modelName: string): BaseModelClass | undefined {
  const model = find<BaseModelClass>(modelName);
  return standIns.includes(model) ? undefined : model;
}

root.SystemModels ??= [];
(root.SystemModels as BaseModelClass[]).push(...Object.values(systemModels));

const { MobileData, SysDemoSite } = builtInModels;
for (const model of [systemModels.SysMobileWorkplace, MobileData]) model.Store = Store.create({ model });

/** The demo servers, each under the key of its language's name. Who ships the client sets their addresses and logins. */
SysDemoSite.Store = BaseStore.create({ model: SysDemoSite });
SysDemoSite.Store.add({ Id: "Sys.Language.English" }, { Id: "Sys.Language.Russian" });
