/** Parts what the sender of an e-mail wrote from the earlier messages in it. */
import { quoteHeadAt } from './quote-heads.ts';

/**
 * How mail programs mark earlier messages in HTML. A `holder` has the head first, then the message in a `blockquote`; below
 * it, and between two of them, people answer. After `rest`, everything beside it is an earlier message.
 */
export function quoteMarkOf(
  element: string,
  { class: classes = '', id = '', type = '' }: Readonly<Record<string, string>>,
): 'quote' | 'holder' | 'rest' | undefined {
  if (id === 'appendonsend' || id === 'divRplyFwdMsg') return 'rest';
  if (/yahoo_quoted|(?:^|\s)(?:gmail_attr|moz-cite-prefix)(?:\s|$)/.test(classes)) return 'quote';
  const isHeld = /(?:^|\s)(?:gmail_quote|gmail_quote_container|protonmail_quote)(?:\s|$)/.test(classes);
  if (element.toLowerCase() !== 'blockquote') return isHeld ? 'holder' : undefined;
  return isHeld || type === 'cite' ? 'quote' : undefined;
}

/** A forwarded e-mail fills its holder, with whatever it quotes itself. */
export const beginsForwarded = (text: string): boolean => /^\s*-{5,}/.test(text);

export type MailLine = {
  text: string;
  /** The mail program marked it as part of an earlier message. */
  quoted: boolean;
  /** What it stands in apart from other lines, such as an indented part. */
  box?: unknown;
};

const SIGNATURE = '--';

/** Which lines belong to earlier messages. Where nothing tells, a line is the sender's own. */
function earlierLines(lines: readonly MailLine[]): boolean[] {
  const earlier = lines.map(({ quoted }) => quoted);
  const texts = lines.map(({ text, quoted }) => (quoted ? '' : text.trim()));
  let hasOwn = false;
  let isSigned = false;
  for (let at = 0; at < lines.length; at += 1) {
    if (!texts[at]) continue;
    const head = quoteHeadAt(texts, at);
    if (!head) {
      // Many programs sign above what is passed on.
      isSigned ||= texts[at] === SIGNATURE;
      hasOwn ||= !isSigned;
      continue;
    }
    let next = at + head.length;
    while (next < lines.length && !lines[next]?.text.trim()) next += 1;
    const box = lines[next]?.box;
    const isMarked = lines[next]?.quoted === true;
    const isApart = box !== lines[at]?.box && box !== undefined;
    let end = next;
    if (!isMarked && (isApart || (head.certain && (hasOwn || box !== undefined)))) {
      end = box === undefined ? lines.length : endOfBox(lines, next, box);
    }
    // Nothing stands above it in an e-mail that was only passed on.
    if (isMarked || end > next || (next === lines.length && hasOwn)) earlier.fill(true, at, end);
    at = Math.max(end, at + head.length) - 1;
  }
  return earlier;
}

function endOfBox(lines: readonly MailLine[], start: number, box: unknown): number {
  for (let at = start; at < lines.length; at += 1) if (lines[at]?.box !== box) return at;
  return lines.length;
}

/** Questions are not longer. In lines. */
const LONGEST_QUESTION = 10;

/**
 * Which lines fold away: what stands below all of the sender's own words, and each long part above some. A few lines with an
 * answer below them stay, since "Yes" alone says nothing. Nothing folds where there are no other words.
 */
export function foldedLines(lines: readonly MailLine[]): boolean[] {
  const folded = earlierLines(lines);
  const own = lines.map(({ text }, at) => !folded[at] && text.trim() !== '');
  const signature = lines.findIndex(({ text }, at) => own[at] && text.trim() === SIGNATURE);
  const signed = signature < 0 ? -1 : folded.indexOf(true, signature);
  const isAnswer = own.some(
    (isOwn, at) => isOwn && (signature < 0 || at < signature || (signed > 0 && at > signed)),
  );
  if (!isAnswer) return own.fill(false);
  const lastAnswer = own.slice(0, signature < 0 ? undefined : signature).lastIndexOf(true);
  for (let start = 0; start < lines.length; start += 1) {
    if (!folded[start]) continue;
    let end = start;
    let length = 0;
    for (let at = start; at < lines.length && !own[at]; at += 1) {
      if (!folded[at]) continue;
      if (lines[at]?.text.trim()) length += 1;
      end = at + 1;
    }
    folded.fill(end > lastAnswer || length > LONGEST_QUESTION, start, end);
    start = end - 1;
  }
  return folded;
}

const linesOf = (text: string): MailLine[] =>
  text.split('\n').map((line) => ({ text: line, quoted: line.startsWith('>') }));

/** Parts a plain text e-mail into what its reader sees at first and the earlier messages that fold away. */
export function splitQuoted(text: string): { fresh: string; earlier: string | null } {
  const lines = linesOf(text);
  const folded = foldedLines(lines);
  if (!folded.includes(true)) return { fresh: text, earlier: null };
  const join = (fold: boolean) =>
    lines.flatMap(({ text }, at) => (folded[at] === fold ? text : [])).join('\n');
  return {
    fresh: join(false)
      .replace(/^\s*\n/, '')
      .trimEnd(),
    earlier: join(true),
  };
}

/** What the sender says, without a word of the earlier messages. */
export function ownText(text: string): string {
  const lines = linesOf(text);
  const earlier = earlierLines(lines);
  return lines
    .flatMap(({ text }, at) => (earlier[at] ? [] : text))
    .join('\n')
    .trim();
}
