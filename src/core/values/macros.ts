import { modelUtilsService } from "#core/services/modelUtils";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { replaceable } from "#toolkit/classes/replaceable";
import { environment } from "#toolkit/environment";
import { fromWallClock, toWallClock, wallClock } from "#toolkit/wallClock";
import { GUID_EMPTY, genGuid } from "./guid";
import { settingOf } from "./systemSettings";

/** Values that configuration names and that are known only when they are needed. */
export const ValueMacros = enumeration(["Quovane.ValueMacros"], {
  CurrentUserContactId: 0,
  CurrentDate: 1,
  CurrentDateTime: 2,
  CurrentDateEnd: 3,
  CurrentUserContactName: 4,
  CurrentUserContact: 5,
  SysSetting: 6,
  CurrentTime: 7,
  CurrentUserAccount: 8,
  GenerateUId: 9,
  CurrentUserId: 10,
  CurrentUser: 11,
});
export type ValueMacro = OneOf<typeof ValueMacros>;

/** How far a date is moved; the letter's case tells months from minutes. */
export interface DateShift {
  datePart: string;
  value: number;
}

/** The place of each letter among the parts of a date. */
const places: Record<string, number> = { Y: 0, y: 0, M: 1, d: 2, D: 2, h: 3, H: 3, m: 4, s: 5, S: 5 };
type Parts = [year: number, month: number, day: number, hours: number, minutes: number, seconds: number, ms: number];

/** A date made from the present one; parts that run over carry, so that a month after 31 January is in March. */
function moment(change: (now: Parts) => Parts, shift: unknown): Date {
  const now = new Date(environment.now());
  const time = [now.getHours(), now.getMinutes(), now.getSeconds(), now.getMilliseconds()] as const;
  const parts = change([now.getFullYear(), now.getMonth(), now.getDate(), ...time]);
  const { datePart = "", value = 0 } = (shift ?? {}) as Partial<DateShift>;
  const place = Object.hasOwn(places, datePart) ? places[datePart] : undefined;
  if (place !== undefined) parts[place] = (parts[place] as number) + Number(value);
  const wall = wallClock(...parts);
  // Clocks show the hour before a change back twice: what is now must stay now.
  return wall.getTime() === toWallClock(now).getTime() ? now : fromWallClock(wall);
}

function recordOf(model: string, id: string | null, name: string | null): object | undefined {
  const modelClass = modelUtilsService().getClass(model);
  return modelClass?.create({ Id: id || GUID_EMPTY, Name: name });
}

const evaluations: Record<ValueMacro, (param: unknown) => unknown> = {
  [ValueMacros.CurrentUserContactId]: () => currentUserInfo.contactId,
  [ValueMacros.CurrentDate]: (shift) => moment(([year, month, day]) => [year, month, day, 0, 0, 0, 0], shift),
  [ValueMacros.CurrentDateTime]: (shift) => moment((now) => now, shift),
  [ValueMacros.CurrentDateEnd]: (shift) => moment(([year, month, day]) => [year, month, day, 23, 59, 59, 0], shift),
  [ValueMacros.CurrentUserContactName]: () => currentUserInfo.contactName,
  [ValueMacros.CurrentUserContact]: () => recordOf("Contact", currentUserInfo.contactId, currentUserInfo.contactName),
  [ValueMacros.SysSetting]: (code) => settingOf(String(code)),
  [ValueMacros.CurrentTime]: (shift) =>
    moment(([, , , hours, minutes, seconds]) => [1899, 11, 31, hours, minutes, seconds, 0], shift),
  [ValueMacros.CurrentUserAccount]: () => recordOf("Account", currentUserInfo.accountId, currentUserInfo.accountName),
  [ValueMacros.GenerateUId]: () => genGuid(),
  [ValueMacros.CurrentUserId]: () => currentUserInfo.userId,
  [ValueMacros.CurrentUser]: () => recordOf("SysAdminUnit", currentUserInfo.userId, currentUserInfo.userId),
};

export const { evaluateMacrosValue } = replaceable("Quovane", {
  /** The value of a macro now: each time a new date or record. A value that is no macro gives none. */
  evaluateMacrosValue(macros: unknown, param?: unknown): unknown {
    const isKnown = typeof macros === "number" && Object.hasOwn(evaluations, macros);
    return isKnown ? evaluations[macros as ValueMacro](param) : undefined;
  },
});
