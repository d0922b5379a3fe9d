/** What the tools of a text box do to a text: they write the markup that `ChatText` shows. */
import { BULLET_LINE, CODE_FENCE, NUMBERED_LINE, QUOTE_LINE } from '#shared/texts/parse-chat-text.ts';

/** The whole new text, and what is selected in it afterwards. */
export type TextEdit = { text: string; start: number; end: number };

/** Takes the text and what is selected in it. */
export type TextTool = (text: string, start: number, end: number) => TextEdit;

export type InlineMark = '*' | '_' | '~' | '`';

/** Marks the selected words, or takes their marks away. They stay selected. */
export function toggleInlineMark(text: string, start: number, end: number, mark: InlineMark): TextEdit {
  const selected = text.slice(start, end);
  const words = selected.trim();
  const from = start + selected.length - selected.trimStart().length;
  const to = from + words.length;
  const change = (first: number, last: number, piece: string) =>
    text.slice(0, first) + piece + text.slice(last);

  if (text[from - 1] === mark && text[to] === mark) {
    return { text: change(from - 1, to + 1, words), start: from - 1, end: to - 1 };
  }
  if (words.length > 2 && words.startsWith(mark) && words.endsWith(mark)) {
    return { text: change(from, to, words.slice(1, -1)), start: from, end: to - 2 };
  }
  return { text: change(from, to, mark + words + mark), start: from + 1, end: to + 1 };
}

const lineKinds = {
  ul: { pattern: BULLET_LINE, prefix: () => '- ' },
  ol: { pattern: NUMBERED_LINE, prefix: (index: number) => `${index + 1}. ` },
  quote: { pattern: QUOTE_LINE, prefix: () => '> ' },
};
export type LineKind = keyof typeof lineKinds;

/** Makes a list or a quote of the selected lines, or plain lines again. */
export function toggleLinePrefix(text: string, start: number, end: number, kind: LineKind): TextEdit {
  const { pattern, prefix } = lineKinds[kind];
  const from = text.slice(0, start).lastIndexOf('\n') + 1;
  const lineEnd = text.indexOf('\n', end);
  const to = lineEnd === -1 ? text.length : lineEnd;

  const lines = text.slice(from, to).split('\n');
  const isMarked = lines.every((line) => pattern.test(line));
  const block = lines
    .map((line, index) => (isMarked ? line.replace(pattern, '') : prefix(index) + line))
    .join('\n');
  const blockEnd = from + block.length;
  // On an empty line one goes on writing after the new mark.
  const goesOn = start === end && !isMarked && text.slice(from, to).trim() === '';
  return {
    text: text.slice(0, from) + block + text.slice(to),
    start: goesOn ? blockEnd : from,
    end: blockEnd,
  };
}

/** Puts fences round the selection, on lines of their own. */
export function wrapInCodeBlock(text: string, start: number, end: number): TextEdit {
  const before = text.slice(0, start);
  const after = text.slice(end);
  const opening = `${before === '' || before.endsWith('\n') ? '' : '\n'}${CODE_FENCE}\n`;
  const closing = `\n${CODE_FENCE}${after === '' || after.startsWith('\n') ? '' : '\n'}`;
  return {
    text: before + opening + text.slice(start, end) + closing + after,
    start: start + opening.length,
    end: end + opening.length,
  };
}

/** Puts a piece in the place of the selection, and the caret after it. */
export function insertAtSelection(text: string, start: number, end: number, piece: string): TextEdit {
  const caret = start + piece.length;
  return { text: text.slice(0, start) + piece + text.slice(end), start: caret, end: caret };
}
