/** What is wrong with a translation whatever its language. A text that is right gives nothing. */

/** How words are joined in a line belongs to each language; some write no space there. */
const JOINERS = [' and ', ', '];

export function translationFaults(key: string, text: unknown): string[] {
  if (typeof text !== 'string' || text === '') return ['has no text'];
  const faults: string[] = [];
  if (placeholders(key) !== placeholders(text)) faults.push('has other placeholders than its key');
  if (lines(key) !== lines(text)) faults.push('has other line breaks than its key');
  if (!JOINERS.includes(key) && !keepsOuterSpaces(key, text)) faults.push('changed the space at its edge');
  return faults;
}

/** Braces that belong to no placeholder count too: people would see them. */
const placeholders = (text: string): string => (text.match(/\{\w+\}|[{}]/g) ?? []).toSorted().join();

const lines = (text: string): number => text.split('\n').length;

/**
 * Pieces of a line meet with one space. Beside a mark at the edge the language decides: "« " opens a quotation in
 * French, ", and" loses its comma in German, and a full-width colon brings its own space.
 */
function keepsOuterSpaces(key: string, text: string): boolean {
  const start = key.startsWith(' ') ? /^ \S/ : /^[,.:)”]/.test(key) ? /^ ?\S/ : /^\S/;
  const end = key.endsWith(' ') ? /\S $|[\u3000-\u303f\uff00-\uffef]$/ : key.endsWith('“') ? /\S ?$/ : /\S$/;
  return start.test(text) && end.test(text);
}
