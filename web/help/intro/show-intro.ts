/** Opens the tour of the app from any page. There is one tour at most, and a guest has none. */

let opener: (() => void) | undefined;
/** Somebody asked for it while it was still being fetched. */
let isWanted = false;

export function showIntroAgain(): void {
  if (opener) opener();
  else isWanted = true;
}

/** Of the tour while it is mounted. Returns what takes it back. */
export function openIntroWith(open: () => void): () => void {
  opener = open;
  if (isWanted) open();
  isWanted = false;
  return () => {
    if (opener === open) opener = undefined;
  };
}
