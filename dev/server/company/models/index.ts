/*
 * Joins both lists into one, the business models first.
 */
import type { Model } from "../../store/model";
import { business } from "./business";
import { system } from "./system";

export const models: readonly Model[] = [...business, ...system];
