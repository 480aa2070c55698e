import type { Route } from "../frame";
import { dataService } from "./dataService";
import { entityData } from "./entityData";
import { images } from "./files";
import { maps } from "./maps";
import { mobileCode } from "./mobileCode";
import { mobileData } from "./mobileData";
import { signIn } from "./signIn";
import { system } from "./system";

/** All that the server answers; the first route that fits and doesn't pass is taken. */
export const routes: readonly Route[] = [
  ...entityData,
  ...images,
  ...maps,
  ...system,
  ...signIn,
  ...mobileCode,
  ...mobileData,
  ...dataService,
];
