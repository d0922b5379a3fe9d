/** Times, sizes, counts and money in words. */

export const countText = (count: number): string => (count > 99 ? '99+' : String(count));
