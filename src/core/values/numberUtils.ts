import { enter, namespace } from "#toolkit/classes/registry";
import {
  complementZeros,
  discardZeros,
  getFormattedValue,
  getIntegerFormattedValue,
  isNumericDataValueType,
  numberToString,
  parseByColumnType,
  roundTo,
  roundValue,
  splitNumber,
} from "./numbers";

/** What scripts call of the number functions. */
const numberUtils = {
  getFormattedValue,
  getIntegerFormattedValue,
  numberToString,
  splitNumber,
  discardZeros,
  complementZeros,
  roundValue,
  roundTo,
  isNumericDataValueType,
  parseByColumnType,
};

enter(numberUtils, ["Quovane.util.Number", "Quovane.Number"]);
namespace("Quovane.util").roundTo = roundTo;
