/*
 * Loaded for its effect: gives scripts the date helpers by name, areDatesEqual as compareDate.
 */
import { enter, namespace } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";
import { areDatesEqual, isEmptyDate } from "./calendar";

enter(namespace("Quovane.util.Date"), ["Quovane.util.Date", "Quovane.Date"]);
replaceable("Quovane.util", { isEmptyDate, compareDate: areDatesEqual });
