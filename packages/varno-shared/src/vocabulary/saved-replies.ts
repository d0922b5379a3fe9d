/**
 * Sets the bounds for saved replies; nothing here enforces them.
 */
export const SAVED_REPLY_LIMITS = { name: 80, text: 10_000 } as const;
