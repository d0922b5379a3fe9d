/** How spoken words come into a text. */
import { type RefObject, useState } from 'react';
import { editBox } from '../compose/edit-box.ts';
import { insertAtSelection } from '../compose/text-tools.ts';
import { createStore, type Readable, type Store } from '../store.ts';

/** A text as the tools around its box know it. */
export type WrittenText = {
  box: RefObject<HTMLTextAreaElement | null>;
  /** What stands in it. */
  store: Readable<{ text: string }>;
  /** The same object for the same text, also once another box shows it. */
  place: object;
  /** Takes words that were spoken into it and come when no box shows it. */
  addLate?: ((spoken: string) => void) | undefined;
};

/** A text before and after it was polished. */
export type Polish = { before: string; after: string };

const polishes = new WeakMap<object, Store<Polish | null>>();

/** The last polish of the text that `place` stands for. It can be undone for as long as the text is still that. */
export function lastPolishOf(place: object): Store<Polish | null> {
  const last = polishes.get(place) ?? createStore<Polish | null>(null);
  polishes.set(place, last);
  return last;
}

/** What dictation last wrote into a text, for as long as somebody may want to put a word of it right. */
export type HeardText = { text: string | null; set: (text: string) => void; clear: () => void };

export function useHeardText(): HeardText {
  const [text, setText] = useState<string | null>(null);
  return { text, set: setText, clear: () => setText(null) };
}

/** The spoken words as they follow a text: with a space, unless there is one. */
export const appendSpoken = (before: string, spoken: string): string =>
  before === '' || /\s$/.test(before) ? spoken : ` ${spoken}`;

/** A text with spoken words at its end. */
export const withSpoken = (text: string, spoken: string): string => {
  const written = text.trimEnd();
  return written + appendSpoken(written, spoken);
};

/** Whole words, or as many letters as fit where not even one does. */
function wordsThatFit(piece: string, room: number): string {
  if (piece.length <= room) return piece;
  const cut = piece.slice(0, Math.max(0, room));
  return /\s/.test(piece[room] ?? '') ? cut : cut.replace(/\s+\S*$/, '');
}

/**
 * Puts spoken words into a box, where one writes or at its end. `rest`: those that found no room. `asSaid`: the whole text, had
 * they come as they were said. Answers nothing when the box can take none now, such as behind a dialog.
 */
export function putSpoken(
  box: HTMLTextAreaElement,
  spoken: string,
  where: 'caret' | 'end',
  said = spoken,
): { rest: string; asSaid: string } | undefined {
  const focused = document.activeElement;
  // Until somebody has been there, the browser takes the beginning for their place.
  const isNew = focused !== box && box.selectionEnd === 0;
  let [rest, asSaid] = ['', ''];
  const isIn = editBox(box, (text, start, end) => {
    const written = text.trimEnd().length;
    const [from, to] = where === 'end' || isNew ? [written, text.length] : [start, end];
    const piece = appendSpoken(text.slice(0, from), spoken);
    const room = box.maxLength < 0 ? piece.length : box.maxLength - (text.length - (to - from));
    const fitting = wordsThatFit(piece, room);
    rest = piece.slice(fitting.length).trim();
    asSaid = insertAtSelection(text, from, to, appendSpoken(text.slice(0, from), said)).text;
    return insertAtSelection(text, from, to, fitting);
  });
  // Whoever types in another field by now goes on there.
  const writes = focused?.matches('input, textarea, select, [contenteditable]');
  if (writes && focused !== box && focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return isIn ? { rest, asSaid } : undefined;
}
