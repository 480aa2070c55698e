/** The number nearest to the value that lies between two others. */
export function within(value: number, least: number, greatest: number): number {
  return Math.max(least, Math.min(value, greatest));
}
