/** How large boards get. Tests make them smaller. */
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
  /** What pages that lost their connection catch up with. Those that missed more load the board anew. */
  remembered: { changes: 4000, letters: 8 * 2 ** 20 },
};
