import type { Route } from "../frame";
import { entityData } from "./entityData";
import { images } from "./files";
import { signIn } from "./signIn";
import { system } from "./system";

/** All that the server answers; the first route that fits and doesn't pass is taken. */
export const routes: readonly Route[] = [...entityData, ...images, ...system, ...signIn];
