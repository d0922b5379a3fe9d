/** Finds the lines of a label and a value that forms on websites send. */

export type Field = { label: string; value: string };
type TextBlock = { kind: 'text'; text: string } | { kind: 'fields'; fields: Field[] };

/**
 * A label starts with a letter and has at most 39 characters, a value at most 501. Space must
 * follow the colon, so “10:30” or an address with its port is no field. The limits also keep the
 * search short on endless lines.
 */
const fieldLinePattern = /^\s*(\p{L}[\p{L}\d '’/&().#-]{0,38}?)\s*[:：]\s+(\S.{0,500})$/u;
const FEWEST_FIELDS = 3;

export function splitFieldBlocks(text: string): TextBlock[] {
  const lines = text.split('\n');
  const blocks: TextBlock[] = [];
  let pending: string[] = [];
  // Must run before a list is added, or the text above that list would land below it. Text of
  // blank lines alone makes no block.
  const close = () => {
    const words = pending.join('\n').trim();
    if (words) blocks.push({ kind: 'text', text: words });
    pending = [];
  };
  for (let place = 0; place < lines.length; ) {
    // A run that is too short gives up its first line only, and the next line is tried as a start
    // of its own. Such a run has at most two fields, so little is read twice.
    const { fields, end } = runFrom(lines, place);
    if (fields.length >= FEWEST_FIELDS) {
      close();
      blocks.push({ kind: 'fields', fields });
      place = end;
    } else {
      pending.push(lines[place] ?? '');
      place += 1;
    }
  }
  close();
  return blocks;
}

/** One blank line may stand between two of them. */
function runFrom(lines: readonly string[], start: number): { fields: Field[]; end: number } {
  const fields: Field[] = [];
  let place = start;
  for (; place < lines.length; place += 1) {
    const field = fieldIn(lines[place]);
    // A blank line is passed over only within a run and right before another field. Otherwise
    // `place` stays on the line that ended the run, which is then read as text.
    if (field) fields.push(field);
    else if (fields.length === 0 || lines[place]?.trim() !== '' || !fieldIn(lines[place + 1])) break;
  }
  return { fields, end: place };
}

function fieldIn(line = ''): Field | undefined {
  const [, label = '', value = ''] = fieldLinePattern.exec(line) ?? [];
  // “https: //x” has the shape of a field but is an address.
  if (!label || /^(?:https?|mailto)$/i.test(label)) return undefined;
  return { label: label.trim(), value: value.trim() };
}
