/**
 * Help text: the small markup of help articles and of the assistant's answers. Blocks are headings (`##`, `###`), lists
 * (`- `, `1. `), notes (`> `), code between lines of three backticks, `shot: id` for a picture with its steps, and paragraphs;
 * inside of them stand **bold**, `code` and [links](/help/a/slug).
 */

export type InlinePart =
  | { kind: 'text' | 'code' | 'bold'; text: string }
  | { kind: 'link'; text: string; href: string; internal: boolean };

/**
 * Text in `code` is raw and keeps its line breaks; the other texts are already parsed into inline
 * parts.
 */
export type HelpBlock =
  | { kind: 'code'; text: string }
  | { kind: 'shot'; id: string }
  | { kind: 'heading'; level: 2 | 3; text: InlinePart[] }
  | { kind: 'list'; ordered: boolean; items: InlinePart[][] }
  | { kind: 'note' | 'paragraph'; text: InlinePart[] };

/**
 * The `y` flag makes these three match exactly at `lastIndex` and never further on, which
 * `matchAt` relies on.
 */
const CODE = /`([^`]+)`/y;
const BOLD = /\*\*([^*]+)\*\*/y;
const LINK = /\[([^[\]]+)\]\(((?:[^\s()]|\([^\s()]*\))+)\)/y;

/**
 * Walks the source once: markup that matches at the current place is taken whole, otherwise one
 * character goes to the text. What stands inside a match is not parsed again, so backticks within
 * bold show as typed.
 */
export function parseHelpInline(source: string): InlinePart[] {
  const parts: InlinePart[] = [];
  const addText = (text: string) => {
    // Characters arrive one by one; joining them to the last text part keeps `abc` one part
    // instead of three.
    const last = parts.at(-1);
    if (last?.kind === 'text') last.text += text;
    else parts.push({ kind: 'text', text });
  };
  for (let at = 0; at < source.length; ) {
    const found = matchAt(CODE, source, at) ?? matchAt(BOLD, source, at) ?? matchAt(LINK, source, at);
    if (!found) {
      addText(source.charAt(at));
      at += 1;
      continue;
    }
    const [whole, text = '', target] = found;
    at += whole.length;
    // Only `LINK` has a second group, so a missing target means code or bold, and the first
    // character tells which.
    if (target === undefined) parts.push({ kind: whole.startsWith('`') ? 'code' : 'bold', text });
    else {
      const link = helpLinkTarget(target);
      if (link) parts.push({ kind: 'link', text, ...link });
      else addText(text);
    }
  }
  return parts;
}

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  // The patterns are shared and remember their last position, so it has to be set before each try.
  pattern.lastIndex = at;
  return pattern.exec(text);
}

const ARTICLE_PATH = /^(?:\/app)?\/help\/a\/([a-z0-9]+(?:-[a-z0-9]+)*)$/;

/** Nothing for what no link may lead to. */
export function helpLinkTarget(target: string): { href: string; internal: boolean } | undefined {
  const href = target.trim();
  if (ARTICLE_PATH.test(href)) return { href, internal: true };
  return /^https:\/\/[^\s<>"]+$/.test(href) ? { href, internal: false } : undefined;
}

export const articleSlugOf = (path: string): string | undefined => ARTICLE_PATH.exec(path)?.[1];

const FENCE = /^```[\w-]*$/;
const SHOT = /^shot: *([a-z0-9-]{3,40})$/;
/**
 * The lookahead stops `####` from passing as a shorter heading, so such a line becomes a
 * paragraph.
 */
const HEADING = /^(#{2,3})(?!#)\s+(\S.*)$/;
const BULLET = /^-\s+(\S.*)$/;
const NUMBERED = /^\d+\.\s+(\S.*)$/;
const NOTE = /^> ?(.*)$/;

/**
 * Only bare backticks close a code block; a line that also names a language does not.
 */
const isFenceEnd = (line: string) => line.trim() === '```';

/** Whether a paragraph ends before this line. */
export const startsHelpBlock = (line: string): boolean =>
  line.trim() === '' ||
  isFenceEnd(line) ||
  SHOT.test(line.trim()) ||
  [HEADING, BULLET, NUMBERED, NOTE].some((pattern) => pattern.test(line));

/**
 * Reads line by line, and the first branch that fits takes its block. Each branch moves `at` on by
 * at least one line, or the loop would never end.
 */
export function parseHelpBlocks(source: string): HelpBlock[] {
  const lines = source.replaceAll(/\r\n?/g, '\n').split('\n');
  const blocks: HelpBlock[] = [];
  let at = 0;
  /** Takes the lines from here on for as long as they fit. */
  const takeWhile = (fits: (line: string) => boolean): string[] => {
    const start = at;
    while (at < lines.length && fits(lines[at] ?? '')) at += 1;
    return lines.slice(start, at);
  };
  while (at < lines.length) {
    const line = lines[at] ?? '';
    const [, shotId] = SHOT.exec(line.trim()) ?? [];
    const [, marks, heading] = HEADING.exec(line) ?? [];
    // The pattern found here also decides where the list ends: a numbered line after bullets
    // starts a new list.
    const item = [BULLET, NUMBERED].find((pattern) => pattern.test(line));
    if (line.trim() === '') at += 1;
    else if (line.startsWith('```') && FENCE.test(line.trim())) {
      at += 1;
      blocks.push({ kind: 'code', text: takeWhile((next) => !isFenceEnd(next)).join('\n') });
      // Skips the closing fence. If there was none, `at` is already past the last line and the
      // loop ends.
      at += 1;
    } else if (shotId) {
      at += 1;
      blocks.push({ kind: 'shot', id: shotId });
    } else if (heading) {
      at += 1;
      const level = marks?.length === 2 ? 2 : 3;
      blocks.push({ kind: 'heading', level, text: parseHelpInline(heading.trim()) });
    } else if (item) {
      // `at` still stands on the first item, so `takeWhile` includes it. The written numbers are
      // dropped.
      const items = takeWhile((next) => item.test(next)).map((next) => item.exec(next)?.[1] ?? '');
      const ordered = item === NUMBERED;
      blocks.push({ kind: 'list', ordered, items: items.map((text) => parseHelpInline(text.trim())) });
    } else if (NOTE.test(line)) {
      const words = takeWhile((next) => NOTE.test(next)).map((next) => NOTE.exec(next)?.[1]?.trim());
      blocks.push({ kind: 'note', text: parseHelpInline(words.filter(Boolean).join(' ')) });
    } else {
      at += 1;
      // The first line is taken untested, as it fitted no other branch. That keeps the loop moving
      // even for an indented fence, which ends a paragraph but opens no code.
      const words = [line, ...takeWhile((next) => !startsHelpBlock(next))].map((next) => next.trim());
      blocks.push({ kind: 'paragraph', text: parseHelpInline(words.join(' ')) });
    }
  }
  return blocks;
}
