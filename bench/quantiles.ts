/** The value that a share of all stays under. */
export function quantile(values: readonly number[], share: number): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length * share)] as number;
}

export const median = (values: readonly number[]): number => quantile(values, 0.5);
