/** Opens the tour of the app from any page. There is one tour at most, and a guest has none. */

let opener: (() => void) | undefined;

export const showIntroAgain = (): void => opener?.();

/** Of the tour while it is mounted. Returns what takes it back. */
export function openIntroWith(open: () => void): () => void {
  opener = open;
  return () => {
    if (opener === open) opener = undefined;
  };
}
