import { binaries } from "./binaries";
import type { Route } from "./service";
import { system } from "./system";

/** All that the server answers; the first route that fits is taken. */
export const routes: readonly Route[] = [...system, ...binaries];
