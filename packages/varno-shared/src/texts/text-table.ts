/** Tables as text: values between commas, semicolons or tabs. */

const DELIMITERS = [',', ';', '\t'] as const;
type Delimiter = (typeof DELIMITERS)[number];

/** Lines by which the delimiter is found. */
const LOOKED_AT = 5;

/**
 * The text of a file. Most programs write UTF-8; what cannot be that is UTF-16, where every other byte of a Latin letter
 * is empty, or what Windows wrote before. `isCut`: of a longer one these are the first bytes, and the last letter may be half.
 */
export function decodeText(bytes: Uint8Array, isCut = false): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const empty = bytes.subarray(0, 1000).indexOf(0);
  if (empty >= 0) return new TextDecoder(empty % 2 === 1 ? 'utf-16le' : 'utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: isCut });
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

/** What parts the columns: that of which most lines have equally many. */
export function sniffDelimiter(text: string): Delimiter {
  const lines = firstLines(text);
  let [found, best]: [Delimiter, number] = [',', 0];
  for (const delimiter of DELIMITERS) {
    const counts = lines.map((line) => countOutside(line, delimiter)).filter((count) => count > 0);
    const often = Map.groupBy(counts, (count) => count);
    const usual = Math.max(0, ...often.values().map(({ length }) => length));
    const typical = counts.find((count) => often.get(count)?.length === usual) ?? 0;
    const score = usual * 1000 + typical;
    if (score > best) [found, best] = [delimiter, score];
  }
  return found;
}

/** Without reading the rest: a file may have a hundred thousand. */
function firstLines(text: string): string[] {
  const lines: string[] = [];
  for (const [line] of text.matchAll(/[^\r\n]+/g)) {
    if (line.trim() !== '') lines.push(line);
    if (lines.length === LOOKED_AT) break;
  }
  return lines;
}

/** Outside of double quotes. */
function countOutside(line: string, delimiter: Delimiter): number {
  let isQuoted = false;
  let count = 0;
  for (const character of line) {
    if (character === '"') isQuoted = !isQuoted;
    else if (character === delimiter && !isQuoted) count += 1;
  }
  return count;
}

/** Cells stay texts as they were written; empty ones are null. */
export function parseCsv(given: string, delimiter = sniffDelimiter(given)): (string | null)[][] {
  const text = given.replace(/^\uFEFF/, '');
  const rows: (string | null)[][] = [];
  let row: (string | null)[] = [];
  let field = '';
  let isInside = false;
  let wasQuoted = false;
  const endField = () => {
    row.push((wasQuoted ? field : field.trim()) || null);
    field = '';
    wasQuoted = false;
  };
  const endRow = () => {
    endField();
    rows.push(row);
    row = [];
  };
  for (let place = 0; place < text.length; place += 1) {
    const character = text.charAt(place);
    if (isInside) {
      if (character !== '"') field += character;
      else if (text[place + 1] === '"') {
        field += '"';
        place += 1;
      } else isInside = false;
    } else if (character === '"' && field.trim() === '') {
      field = '';
      isInside = wasQuoted = true;
    } else if (character === delimiter) endField();
    else if (character === '\n' || character === '\r') {
      if (character === '\r' && text[place + 1] === '\n') place += 1;
      endRow();
    } else field += character;
  }
  if (field !== '' || wasQuoted || row.length > 0) endRow();
  const last = rows.findLastIndex((cells) => cells.some((cell) => cell !== null && cell.trim() !== ''));
  return rows.slice(0, last + 1);
}
