/** Names two people, in whichever order they are given. */
export const pairKey = (a: string, b: string): string => [a, b].toSorted().join(':');
