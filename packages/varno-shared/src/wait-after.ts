/**
 * How long to wait before the next try. `failures`: how many others there were in a row before the one just now; with each the wait
 * is twice as long.
 */
export const waitAfter = (
  failures: number,
  firstMs: number,
  longestMs: number = Number.POSITIVE_INFINITY,
): number => Math.min(firstMs * 2 ** failures, longestMs);
