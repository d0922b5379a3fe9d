/** What somebody wrote into a box that takes one thing a line: trimmed, without the empty lines. */
export const linesOf = (text: string): string[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
