/** Reads an e-mail that was forwarded as plain text: who had written it, and what. */

export type ForwardedEmail = {
  /** What whoever forwarded it wrote above. */
  note: string;
  from: { name: string | undefined; email: string | undefined };
  /** As it was written. */
  date: string | undefined;
  subject: string | undefined;
  /**
   * Tidied already, and empty when nothing follows the header.
   */
  body: string;
};

/**
 * Nothing has to follow the mark, but something may: the pattern is not tied to the end of the
 * line, so a header on the same line is still found.
 */
const forwardMarkerPattern =
  /^\s*(?:-{2,}\s*(?:Forwarded message|Original Message|Message transféré)\s*-{2,}|Begin forwarded message:)\s*/i;
const forwardHeaderLabels = 'From|Sent|Date|To|Cc|Subject|Reply-To';
const headerLine = new RegExp(`^\\s*(?:${forwardHeaderLabels}):`);
/**
 * Finds labels anywhere in a line, where `headerLine` asks for one at its start. It is shared
 * between calls, which is fine with `matchAll`, as that works on a copy and leaves no position
 * behind.
 */
const headerOccurrence = new RegExp(`(${forwardHeaderLabels}):[ \\t]?`, 'g');

const LONGEST_NOTE = 600;
const MOST_HEADERS = 12;
/** Nobody has a longer name. */
const LONGEST_VALUE = 1000;

/**
 * Gives null as soon as one sign of a forward is missing, and the caller then shows the text as it
 * is.
 */
export function parseForwardedEmail(text: string): ForwardedEmail | null {
  const lines = text.replace(/\r\n?/g, '\n').split('\n');
  const start = lines.findIndex((line) => forwardMarkerPattern.test(line));
  if (start < 0) return null;
  const note = tidyText(lines.slice(0, start).join('\n'));
  if (note.length > LONGEST_NOTE) return null;
  // What follows the mark on its own line becomes the first line of the rest, so that a header
  // there is not lost.
  const first = (lines[start] ?? '').replace(forwardMarkerPattern, '');
  const rest = [first, ...lines.slice(start + 1)].map((line) => line.replaceAll('\u00A0', ' '));
  // The first line with words after the mark has to be a header. Prose there means that this is no
  // forward.
  const head = rest.findIndex((line) => line.trim() !== '');
  if (head < 0 || !headerLine.test(rest[head] ?? '')) return null;
  // The header ends at the first blank line after its start. Without one it goes on to the end of
  // the text, and the body is empty.
  const blank = rest.findIndex((line, place) => place > head && line.trim() === '');
  const end = blank < 0 ? rest.length : blank;
  const values = headerValues(rest.slice(head, end));
  const from = values.get('From');
  if (!from) return null;
  return {
    note,
    from: parseNameAndAddress(from),
    date: values.get('Date') ?? values.get('Sent'),
    subject: values.get('Subject'),
    body: tidyText(rest.slice(end).join('\n')),
  };
}

/** Of each label the first that says something. Long lines were broken, and some programs write several in one. */
function headerValues(lines: readonly string[]): Map<string, string> {
  const entries: string[] = [];
  for (const line of lines) {
    // A line without a label continues the one before, so a name and the address below it become
    // one entry. From the twelfth entry on, such lines are dropped.
    if (entries.length === 0 || headerLine.test(line)) entries.push(line.trim());
    else if (entries.length < MOST_HEADERS) entries.push(`${entries.pop()} ${line.trim()}`);
  }
  // Joined, labels on lines of their own and several on one line are read alike: “From: Helen
  // Date: 3 June To: us” is cut at its three labels.
  const joined = entries.join(' ');
  const found = [...joined.matchAll(headerOccurrence)];
  const values = new Map<string, string>();
  // A value goes from the end of its label to the start of the next one. After the last label that
  // start is undefined, and `slice` takes all that is left.
  found.forEach(({ 0: label, 1: name = '', index }, place) => {
    const value = joined
      .slice(index + label.length, found[place + 1]?.index)
      .replace(/\s+/g, ' ')
      .trim();
    if (value && !values.has(name)) values.set(name, value);
  });
  return values;
}

function parseNameAndAddress(value: string): ForwardedEmail['from'] {
  // Cut before the patterns run, so that a header without an end costs little.
  const text = value.slice(0, LONGEST_VALUE);
  const address = /[\w.%+-]+@[\w-]+(?:\.[\w-]+)+/g;
  const [email] = text.match(address) ?? [];
  const name = text
    .replace(/<[^>]*>|\[mailto:[^\]]*\]/g, '')
    .replace(address, '')
    .replace(/["'()]/g, '')
    .trim();
  return { name: name || undefined, email };
}

/** Without the empty lines and spaces that e-mail programs leave behind. */
export function tidyText(text: string): string {
  // The order matters: lines of mere spaces are emptied first, as only then do their line breaks
  // stand side by side and shrink to one blank line.
  return text
    .replace(/\r\n?/g, '\n')
    .split('\n')
    .map((line) => (/^[\s\u200B]*$/.test(line) ? '' : line.trimEnd()))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
