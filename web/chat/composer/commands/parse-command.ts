/** A text that begins with "/" and a name, with or without more words. Nothing when it is an ordinary message. */
export function parseSlashCommand(text: string): { name: string; text: string } | null {
  const typed = /^\/([a-z][\w-]{0,31})(?:\s+(.*))?$/is.exec(text);
  return typed && { name: (typed[1] ?? '').toLowerCase(), text: (typed[2] ?? '').trim() };
}

/**
 * The beginning of a name, as long as nothing else stands in the box: whoever picks a command replaces the whole text, and
 * a "/" before a written message must not cost its words.
 */
export const findCommandQuery = (text: string, caret: number): string | null =>
  text.slice(caret).trim() === ''
    ? (/^\/([\w-]{0,32})$/.exec(text.slice(0, caret))?.[1]?.toLowerCase() ?? null)
    : null;

const MOST_LISTED = 8;

/** Names that begin so come first. */
export function matchCommands<Named extends { name: string }>(
  commands: readonly Named[],
  query: string,
): Named[] {
  const found = commands.filter(({ name }) => name.includes(query));
  const begins = ({ name }: Named) => name.startsWith(query);
  return [...found.filter(begins), ...found.filter((command) => !begins(command))].slice(0, MOST_LISTED);
}
