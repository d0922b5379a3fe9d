/** Code, links and emphasis within the lines of a chat text. */
import { withoutClosingMarks } from './find-contact-parts.ts';

export type Inline =
  | { type: 'text'; v: string }
  | { type: 'code'; v: string }
  | { type: 'link'; href: string }
  | { type: 'b' | 'i' | 's'; c: Inline[] };

/** None of these goes on over the end of a line. */
export function parseInline(text: string): Inline[] {
  const parts: Inline[] = [];
  for (const [index, line] of text.split('\n').entries()) {
    if (index > 0) addText(parts, '\n');
    const { plain, aside } = setCodeAndLinksAside(line);
    readEmphasis(plain, aside.values(), parts);
  }
  return parts;
}

/** Stands for a part that was read already. One that somebody typed is set aside too, as the text it is. */
const ASIDE = '\uFFFC';

function setCodeAndLinksAside(line: string): { plain: string; aside: Inline[] } {
  const aside: Inline[] = [];
  const setAside = (part: Inline) => {
    aside.push(part);
    return ASIDE;
  };
  const readLinks = (text: string) =>
    text.replace(/https?:\/\/[^\s<>"]+|\uFFFC/g, (run) => {
      // An emphasis may end after the address, too.
      const href = withoutClosingMarks(run, '.,!?;:*_~');
      if (run === ASIDE) return setAside({ type: 'text', v: run });
      return href.endsWith('://') ? run : setAside({ type: 'link', href }) + run.slice(href.length);
    });
  const plain = line
    .split(/`([^`]+)`/)
    .map((piece, index) => (index % 2 === 1 ? setAside({ type: 'code', v: piece }) : readLinks(piece)))
    .join('');
  return { plain, aside };
}

const EMPHASIS: Readonly<Record<string, 'b' | 'i' | 's'>> = {
  '**': 'b',
  '*': 'b',
  __: 'i',
  _: 'i',
  '~~': 's',
  '~': 's',
};

/**
 * Adds the parts of a line. `aside` gives what stands at its ASIDE places, in their order. What is emphasised can hold
 * every emphasis but its own, so it is read six times at most.
 */
function readEmphasis(line: string, aside: Iterator<Inline>, parts: Inline[]): void {
  const addPlain = (text: string) => {
    for (const [index, piece] of text.split(ASIDE).entries()) {
      const part = index > 0 && aside.next().value;
      if (part) parts.push(part);
      addText(parts, piece);
    }
  };
  const closing = findClosings(line);
  let from = 0;
  for (const { 0: marker, index } of line.matchAll(/[*_~]+/g)) {
    const type = EMPHASIS[marker];
    const start = index + marker.length;
    if (!type || index < from || !/\S/.test(line.charAt(start)) || isWordBefore(line, index)) continue;
    const end = closing(marker, start + 1);
    if (end === -1) continue;
    addPlain(line.slice(from, index));
    const inside: Inline[] = [];
    readEmphasis(line.slice(start, end), aside, inside);
    parts.push({ type, c: inside });
    from = end + marker.length;
  }
  addPlain(line.slice(from));
}

/**
 * Finds where a marker next closes at or after a place, or -1. Places are asked for from left to right, so each
 * marker's last answer is kept: a line full of markers that never close is searched once, not once for each.
 */
function findClosings(line: string): (marker: string, from: number) => number {
  const found = new Map<string, number>();
  return (marker, from) => {
    let at = found.get(marker) ?? 0;
    if (at === -1 || at >= from) return at;
    at = line.indexOf(marker, from);
    while (at !== -1 && (/\s/.test(line.charAt(at - 1)) || isWordAfter(line, at + marker.length)))
      at = line.indexOf(marker, at + 1);
    found.set(marker, at);
    return at;
  };
}

/** Also behind a backslash a marker stands for itself, or a shrug would lose its arms. */
const isWordBefore = (text: string, at: number) =>
  /[\p{L}\p{N}\\]$/u.test(text.slice(Math.max(0, at - 2), at));
const isWordAfter = (text: string, at: number) => /^[\p{L}\p{N}]/u.test(text.slice(at, at + 2));

function addText(parts: Inline[], v: string): void {
  const last = parts.at(-1);
  if (last?.type === 'text') last.v += v;
  else if (v !== '') parts.push({ type: 'text', v });
}
