import { BaseStore } from "#data/stores/baseStore";
import { builtInModels } from "./systemModels";

type Site = { Url?: string; UserName?: string; Password?: string };

/** The demo servers are a setting of the build: whoever ships it puts them there before this script runs. */
const { demoSites = {} } = ((globalThis as Record<string, unknown>).QVSettings ?? {}) as {
  demoSites?: Record<string, Site>;
};

const { SysDemoSite } = builtInModels;
/** Each site under the key of its language's name. */
const ids = ["Sys.Language.English", "Sys.Language.Russian"];
SysDemoSite.Store = BaseStore.create({ model: SysDemoSite });
SysDemoSite.Store.add(ids.map((Id) => ({ Url: "", UserName: "", Password: "", ...demoSites[Id], Id })));
