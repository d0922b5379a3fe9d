/** How many tickets and messages one search answers. */
export const MOST_FOUND = { tickets: 30, messages: 50 } as const;

/** Of what is searched for, in characters. */
export const SEARCH_LENGTH = { least: 2, most: 120 } as const;
