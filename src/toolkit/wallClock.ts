/**
 * A wall clock is a date whose UTC parts are the local parts of another: with it, days and months can be counted as if no
 * clock were ever changed.
 */
export function toWallClock(date: Date): Date {
  const wall = wallClock(date.getFullYear(), date.getMonth(), date.getDate());
  wall.setUTCHours(date.getHours(), date.getMinutes(), date.getSeconds(), date.getMilliseconds());
  return wall;
}

/** The moment at which clocks here show that time; where they skip it, the time after the change. */
export function fromWallClock(wall: Date): Date {
  const date = new Date(0);
  date.setFullYear(wall.getUTCFullYear(), wall.getUTCMonth(), wall.getUTCDate());
  date.setHours(wall.getUTCHours(), wall.getUTCMinutes(), wall.getUTCSeconds(), wall.getUTCMilliseconds());
  return date;
}

/** A wall clock from its parts; they may run over into larger ones, and months count from 0. */
export function wallClock(year: number, month = 0, day = 1, hours = 0, minutes = 0, seconds = 0, ms = 0): Date {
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
