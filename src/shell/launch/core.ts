import { startup } from "#core/startup/startup";
import { lifecycle } from "./lifecycle";
import { loading } from "./loading";
import { settings } from "./settings";

type Startup = typeof startup;
type Lifecycle = typeof lifecycle;
type Loading = typeof loading;
type Settings = typeof settings;
export interface Core extends Startup, Lifecycle, Loading, Settings {}

/** `Quovane.core` whole, with the operations that need the rooms above its own. Scripts may replace each of them. */
export const core: Core = Object.assign(startup, settings, lifecycle, loading);
