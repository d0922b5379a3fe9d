/** Whole seconds until a reply goes, never below 0. */
export const holdSecondsLeft = ({ sendAt }: { sendAt: string }, now = Date.now()): number =>
  Math.max(0, Math.ceil((Date.parse(sendAt) - now) / 1000));
