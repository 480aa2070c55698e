import { enter, namespace } from "#toolkit/classes/registry";
import {
  add,
  areDatesEqual,
  areEqual,
  daysInMonth,
  diff,
  isEmptyByColumnType,
  isEmptyDate,
  isEmptyTime,
} from "./calendar";
import { formatByColumnType, getDateFormat, getDateTimeFormat, getTimeFormat, initLocalizableStrings } from "./formats";
import { convertDateToCurrentTimeZone, convertISOStringToDate, isISODate, parseDateValue } from "./isoDates";
import {
  formatTimezoneOffset,
  getCurrentTimezoneOffsetInMinutes,
  getFormattedTimezoneOffset,
  getTimezoneOffsetInHours,
  getTimezoneOffsetInMinutes,
} from "./zones";

/** What scripts call of the date functions. */
const dateUtils = {
  getDateFormat,
  getTimeFormat,
  getDateTimeFormat,
  isEmptyDate,
  isEmptyTime,
  isEmptyByColumnType,
  formatByColumnType,
  areDatesEqual,
  areEqual,
  add,
  diff,
  parseDateValue,
  isISODate,
  getTimezoneOffsetInMinutes,
  initLocalizableStrings,
};
enter(dateUtils, ["Quovane.util.Date", "Quovane.Date"]);

Object.assign(namespace("Quovane.util"), {
  isEmptyDate,
  compareDate: areDatesEqual,
  daysInMonth,
  getCurrentTimezoneOffsetInMinutes,
  getTimezoneOffsetInHours,
  formatTimezoneOffset,
  getFormattedTimezoneOffset,
  convertISOStringToDate,
  convertDateToCurrentTimeZone,
});
