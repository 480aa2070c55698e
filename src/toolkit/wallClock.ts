/**
 * A wall clock is a date whose UTC parts are the local parts of another: with it, days and months can be counted as if no
 * clock were ever changed.
 */
export function toWallClock(date: Date): Date {
  const time = [date.getHours(), date.getMinutes(), date.getSeconds(), date.getMilliseconds()] as const;
  return wallClock(date.getFullYear(), date.getMonth(), date.getDate(), ...time);
}

/** Dates are made of their parts in one go, several times as fast, but for these years: they would count from 1900. */
const lastShortYear = 99;

/** The moment at which clocks here show that time; where they skip it, the time after the change. */
export function fromWallClock(wall: Date): Date {
  const [year, month, day] = [wall.getUTCFullYear(), wall.getUTCMonth(), wall.getUTCDate()];
  const [hours, minutes, seconds, ms] = [
    wall.getUTCHours(),
    wall.getUTCMinutes(),
    wall.getUTCSeconds(),
    wall.getUTCMilliseconds(),
  ];
  if (year > lastShortYear) return new Date(year, month, day, hours, minutes, seconds, ms);
  const date = new Date(0);
  date.setFullYear(year, month, day);
  date.setHours(hours, minutes, seconds, ms);
  return date;
}

/** A wall clock from its parts; they may run over into larger ones, and months count from 0. */
export function wallClock(year: number, month = 0, day = 1, hours = 0, minutes = 0, seconds = 0, ms = 0): Date {
  if (year > lastShortYear) return new Date(Date.UTC(year, month, day, hours, minutes, seconds, ms));
  const wall = new Date(0);
  wall.setUTCFullYear(year, month, day);
  wall.setUTCHours(hours, minutes, seconds, ms);
  return wall;
}

/** The same, or null when the parts name no day or time that there is. */
export function strictWallClock(...parts: Parameters<typeof wallClock>): Date | null {
  const wall = wallClock(...parts);
  const [, month = 0, day = 1, hours = 0, minutes = 0, seconds = 0] = parts;
  const isDay = wall.getUTCMonth() === month && wall.getUTCDate() === day;
  return isDay && hours < 24 && minutes < 60 && seconds < 60 ? wall : null;
}
