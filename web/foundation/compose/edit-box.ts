/** Changes a text box as typing does: `onChange` hears of it, and the browser's own undo takes it back. */
import { insertAtSelection, type TextTool } from './text-tools.ts';

/**
 * The box has the focus afterwards. Answers whether it was changed. A text that would grow beyond the box's limit stays as it
 * is: cut to the limit, it would lose its last words. Behind a dialog no box can be changed: close that first.
 */
export function editBox(box: HTMLTextAreaElement, tool: TextTool): boolean {
  const { value, maxLength } = box;
  const { text, start, end } = tool(value, box.selectionStart, box.selectionEnd);
  if (box.readOnly) return false;
  if (maxLength >= 0 && text.length > maxLength && text.length > value.length) return false;
  const { from, to, piece } = changeBetween(value, text);
  box.focus({ preventScroll: true });
  // The words would go into whatever has the focus.
  if (document.activeElement !== box) return false;
  box.setSelectionRange(from, to);
  // Deprecated, and the only way for a page to write into the undo history.
  if (piece !== '') document.execCommand('insertText', false, piece);
  else if (from < to) document.execCommand('delete');
  box.setSelectionRange(start, end);
  return true;
}

export const insertInBox = (box: HTMLTextAreaElement, piece: string): boolean =>
  editBox(box, (text, start, end) => insertAtSelection(text, start, end, piece));

/** The smallest part of the old text whose replacement by a piece makes the new text. No emoji is cut in two. */
export function changeBetween(old: string, text: string): { from: number; to: number; piece: string } {
  const shorter = Math.min(old.length, text.length);
  let from = 0;
  while (from < shorter && old[from] === text[from]) from++;
  if (isWithinPair(old, from) || isWithinPair(text, from)) from--;
  let same = 0;
  while (same < shorter - from && old.at(-1 - same) === text.at(-1 - same)) same++;
  if (isWithinPair(old, old.length - same) || isWithinPair(text, text.length - same)) same--;
  return { from, to: old.length - same, piece: text.slice(from, text.length - same) };
}

/** Whether a place lies between the two halves of one character. */
const isWithinPair = (text: string, at: number) => (text.codePointAt(at - 1) ?? 0) > 0xffff;
