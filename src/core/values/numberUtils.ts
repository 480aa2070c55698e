/*
 * Publishes the number namespace under two names and adds rounding to the utilities.
 */
import { enter, namespace } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";
import { roundTo } from "./numbers";

enter(namespace("Quovane.util.Number"), ["Quovane.util.Number", "Quovane.Number"]);
replaceable("Quovane.util", { roundTo });
