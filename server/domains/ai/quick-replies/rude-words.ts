/** Nobody is offered rude words, in any of the languages of which there is a list. */
import naughtyWords from 'naughty-words';
import { normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';

const lists = Object.values(naughtyWords);
const rude = new Set(lists.flat().map(normaliseReplyText));
/** Scripts that put no spaces between words. */
const joined = [...rude].filter((word) =>
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]{2}/u.test(word),
);

export function isRude(text: string): boolean {
  const plain = normaliseReplyText(text);
  const words = plain.split(' ');
  return (
    words.some((word, place) => rude.has(word) || rude.has(`${word} ${words[place + 1]}`)) ||
    joined.some((word) => plain.includes(word))
  );
}
