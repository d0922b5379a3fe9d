const inLines = (...texts: string[]): string => texts.filter((text) => text.trim() !== '').join('\n');

/**
 * Two people wrote in the same place, or one on two devices, and no words may go. `before` is what the second one saw when they began,
 * `theirs` what is there now, `own` what they wrote. Where only lines around `before` were added, `own` takes its place
 * among them; otherwise it comes below.
 */
export function bothTexts(before: string, theirs: string, own: string): string {
  if (own === before || own === theirs) return theirs;
  if (theirs === before) return own;
  if (before !== '' && theirs.startsWith(`${before}\n`)) return inLines(own, theirs.slice(before.length + 1));
  if (before !== '' && theirs.endsWith(`\n${before}`)) {
    return inLines(theirs.slice(0, -before.length - 1), own);
  }
  return inLines(theirs, own);
}
