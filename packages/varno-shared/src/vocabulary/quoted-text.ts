/** How mail programs begin the message that is being answered. */
const quoteStartPattern = /^(On .{4,200}wrote:\s*|-{2,}\s*Original Message|From: .+)$/;

/** Parts a plain text e-mail into what its sender wrote and the earlier messages below it. */
export function splitQuoted(text: string): { fresh: string; earlier: string | null } {
  const lines = text.split('\n');
  const lastOwnLine = lines.findLastIndex((line) => !line.startsWith('>') && line.trim() !== '');
  const start = lines.findIndex(
    (line, number) =>
      number > 0 && ((number > lastOwnLine && line.startsWith('>')) || quoteStartPattern.test(line.trim())),
  );
  if (start < 0) return { fresh: text, earlier: null };
  return { fresh: lines.slice(0, start).join('\n').trimEnd(), earlier: lines.slice(start).join('\n') };
}
