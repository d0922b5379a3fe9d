export const POLL_LIMITS = { question: 300, options: 10, optionLength: 100 } as const;

/** Whether no text comes twice; upper and lower case make no difference. */
export function areAllDifferent(texts: readonly string[]): boolean {
  return new Set(texts.map((text) => text.toLowerCase())).size === texts.length;
}
