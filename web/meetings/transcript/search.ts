/** Finds words in what was said, whatever their accents and capitals. */

/** A text as it is searched, and where each of its characters stands in the original. */
type Folded = { text: string; places: readonly number[] | null };
export type Range = { start: number; end: number };

const PLAIN = /^[\0-\x7F]*$/;

export function folded(text: string): Folded {
  // Nothing moves in there.
  if (PLAIN.test(text)) return { text: text.toLowerCase(), places: null };
  const places: number[] = [];
  let result = '';
  let place = 0;
  for (const character of text) {
    const bare = character.normalize('NFD').replaceAll(/\p{M}/gu, '').toLowerCase();
    for (let left = bare.length; left > 0; left--) places.push(place);
    result += bare;
    place += character.length;
  }
  return { text: result, places };
}

export const asSearched = (words: string): string => folded(words.trim()).text.replaceAll(/\s+/g, ' ');

/** `sought`: as `asSearched` makes it. */
export function matchesIn({ text, places }: Folded, sought: string, length: number): Range[] {
  if (sought === '') return [];
  const found: Range[] = [];
  const placeOf = (at: number) => (places ? (places[at] ?? length) : at);
  for (let at = text.indexOf(sought); at >= 0; at = text.indexOf(sought, at + sought.length)) {
    found.push({ start: placeOf(at), end: placeOf(at + sought.length) });
  }
  return found;
}

/** All lines as one text: in that, looking through hours of talk takes a moment. `starts`: where each begins. */
export type Whole = { text: string; starts: readonly number[] };

export function wholeText(lines: readonly { text: string }[]): Whole {
  const starts: number[] = [];
  let at = 0;
  const texts = lines.map((line) => {
    const { text } = folded(line.text);
    starts.push(at);
    at += text.length + 1;
    return text;
  });
  return { text: texts.join('\n'), starts };
}

/** The place of its line, for each match. */
export function linesWith({ text, starts }: Whole, sought: string): number[] {
  const found: number[] = [];
  if (sought === '') return found;
  let line = 0;
  for (let at = text.indexOf(sought); at >= 0; at = text.indexOf(sought, at + sought.length)) {
    while ((starts[line + 1] ?? Infinity) <= at) line += 1;
    found.push(line);
  }
  return found;
}

export type Piece = { text: string; mark: 'none' | 'match' | 'current' };

/** `current`: the number of the match at which the person stands. */
export function markedPieces(text: string, matches: readonly Range[], current: number | null): Piece[] {
  const pieces: Piece[] = [];
  let from = 0;
  matches.forEach(({ start, end }, number) => {
    pieces.push({ text: text.slice(from, start), mark: 'none' });
    pieces.push({ text: text.slice(start, end), mark: number === current ? 'current' : 'match' });
    from = end;
  });
  pieces.push({ text: text.slice(from), mark: 'none' });
  return pieces.filter((piece) => piece.text !== '');
}
