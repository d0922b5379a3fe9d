/** What the index knows of a file: the parts of its name, the words in it, and by marks where it lies and what it is. */
import { folded, mark, partsOf, partsToFind } from '#server/core/word-parts.ts';
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import { type FileKind, kindGroup } from '#shared/vocabulary/files.ts';

export type FoundFile = LookupData<'files.search'>['hits'][number];

const marked = (code: number) => (value: string) => mark(code) + value.replaceAll(/[-_]/g, '');

/** On a ticket of this mailbox, or of this organization where it has none. */
export const mailboxPart = marked(0);
export const ticketPart = marked(1);
export const conversationPart = marked(2);
export const UNREAD = mark(3);
export const sortPart = marked(4);
export const placePart = marked(5);
export const wayPart = marked(6);
/** Such as 2026-11. */
export const monthPart = marked(7);
export const clientPart = marked(8);

export const namePartsOf = (name: string): string[] => [...partsOf(name)].map((part) => mark(9) + part);
export const namePartsToFind = (word: string): string[] => partsToFind(word).map((part) => mark(9) + part);

/** Letters of scripts that put no spaces between their words. */
const JOINED = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]`;
const RUN = /[\p{L}\p{N}\p{M}]+/gu;
const HAS_JOINED = new RegExp(JOINED, 'u');
const SAME_SCRIPT = new RegExp(`${JOINED}+|(?:(?!${JOINED}).)+`, 'gu');
const LONGEST = 40;

type Run = { word: string; isPair: boolean };

/** Each run of letters; where no spaces tell words apart, each two letters that stand side by side. */
function* runsOf(text: string): Generator<Run> {
  for (const [run] of folded(text).matchAll(RUN)) {
    if (!HAS_JOINED.test(run)) yield { word: run.slice(0, LONGEST), isPair: false };
    else for (const [part] of run.matchAll(SAME_SCRIPT)) yield* pairsIn(part);
  }
}

function* pairsIn(run: string): Generator<Run> {
  if (!HAS_JOINED.test(run)) yield { word: run.slice(0, LONGEST), isPair: false };
  else {
    const letters = Array.from(run);
    for (let at = 0; at < Math.max(1, letters.length - 1); at += 1) {
      yield { word: letters.slice(at, at + 2).join(''), isPair: true };
    }
  }
}

export const wordsIn = (text: string): Set<string> => new Set(runsOf(text).map(({ word }) => word));

/** What stands in the index for a word that somebody looks for, in the index's own language: words are found by their beginning. */
export const wordsToFind = (word: string): string[] =>
  [...runsOf(word)].map(({ word: run, isPair }) =>
    // Half of all words begin with a certain letter.
    (isPair ? Array.from(run).length === 2 : run.length < 3) ? `"${run}"` : `"${run}"*`,
  );

const SORTS: Record<ReturnType<typeof kindGroup>, FoundFile['sort']> = {
  picture: 'picture',
  video: 'video',
  audio: 'sound',
  pdf: 'pdf',
  sheet: 'sheet',
  slides: 'slides',
  text: 'document',
  file: 'other',
};

export const sortOf = (kind: FileKind): FoundFile['sort'] =>
  kind === 'txt' ? 'text' : SORTS[kindGroup(kind)];
