import { binaries } from "./binaries";
import { reachability } from "./reachability";
import type { Route } from "./service";

/** All that the server answers; the first route that fits is taken. */
export const routes: readonly Route[] = [...reachability, ...binaries];
