import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

/** How large boards get, and how long they wait. Tests make that less. */
export const limits = {
  /** People who came by code or link. Each of them is told of all others. */
  visitors: 500,
  /** TVs that show it at once. */
  screens: 50,
  /**
   * Of all items on a board, as JSON: whoever opens it gets them at once. Some twenty thousand usual strokes, or six hundred
   * of the longest.
   */
  bytes: 64 * 2 ** 20,
  /**
   * After a board has finished, the words that people were writing then still come: so long they are taken, and so long its PDF
   * waits for them while somebody is there.
   */
  lastWords: { takenMs: 2 * MINUTE_MS, awaitedMs: 4000 },
  /** What pages that lost their connection catch up with. Those that missed more load the board anew. */
  remembered: { changes: 4000, letters: 8 * 2 ** 20 },
};
