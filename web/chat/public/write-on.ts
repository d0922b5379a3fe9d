import { unsentMessage, writeText } from '../composer/unsent-message.ts';
import type { WritingPlace } from '../data/pending-message.ts';

/** What somebody began to write elsewhere goes on in the box of its conversation, below what stands there. */
export function writeOn(place: WritingPlace, words: string): void {
  const store = unsentMessage(place);
  const { text } = store.get();
  if (!text.endsWith(words)) writeText(store, text === '' ? words : `${text.trimEnd()}\n\n${words}`);
}
