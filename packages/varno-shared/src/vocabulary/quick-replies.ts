import { wordKey } from '../words.ts';

export const QUICK_REPLY_PLACES = ['chat', 'ticket', 'live_chat'] as const;
export type QuickReplyPlace = (typeof QUICK_REPLY_PLACES)[number];

export const QUICK_REPLY_PLACE_LABELS = {
  chat: wordKey('Team chat'),
  ticket: wordKey('Email replies'),
  live_chat: wordKey('Live chat'),
} as const satisfies Record<QuickReplyPlace, string>;

/** Where suggestions come from, as the team's report tells them apart. */
export const QUICK_REPLY_SOURCES = {
  phrase: wordKey('Usual replies'),
  reaction: wordKey('Reactions'),
  saved: wordKey('Team saved replies'),
  mine: wordKey('Personal saved replies'),
  record: wordKey('Halvo CRM records'),
  voice: wordKey('Written by Halvo Qimo'),
} as const;
export type QuickReplySource = keyof typeof QUICK_REPLY_SOURCES;

export const QUICK_REPLY_KINDS = ['phrase', 'reaction', 'gif', 'saved', 'record', 'voice'] as const;
export type QuickReplyKind = (typeof QUICK_REPLY_KINDS)[number];

/** How much of an offered text was changed before it was sent. */
export const TEXT_CHANGES = ['as_is', 'light', 'rewritten'] as const;
type TextChange = (typeof TEXT_CHANGES)[number];

export const QUICK_REPLY_OFFER_TEXT = wordKey(
  'I notice you often send the same replies. Want me to suggest them?',
);

/** Makes texts that differ only in case, accents, punctuation or spaces equal, so that they can be compared. */
export function normaliseReplyText(text: string): string {
  const words = text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[’']/g, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
  // Emoji have no letters, yet two of them are not the same answer.
  return (words || text.replace(/\s/g, '')).slice(0, 200);
}

/** Of the words, as many as of three are the same. */
const LIGHT = 0.34;

/** How much somebody changed a suggested text before they sent it. */
export function gradeTextChange(suggested: string, sent: string): TextChange {
  const [one, other] = [suggested, sent].map((text) => normaliseReplyText(text).split(' '));
  if (!one || !other || one.join(' ') === other.join(' ')) return 'as_is';
  return changedWords(one, other) / Math.max(one.length, other.length) <= LIGHT ? 'light' : 'rewritten';
}

/** How many words have to be put in, taken out or replaced to make one text of the other. */
function changedWords(one: readonly string[], other: readonly string[]): number {
  let above = Array.from({ length: other.length + 1 }, (_, place) => place);
  one.forEach((word, row) => {
    const current = [row + 1];
    other.forEach((its, column) => {
      const replaced = (above[column] ?? 0) + Number(word !== its);
      current.push(Math.min(replaced, (above[column + 1] ?? 0) + 1, (current[column] ?? 0) + 1));
    });
    above = current;
  });
  return above.at(-1) ?? 0;
}

/** Whether a text only tells of a call or a meeting: nobody needs a reply offered to it. */
export function isCallNotice(text: string): boolean {
  return (
    /(?:open it in halvo varno to join|(?:^|\s)started a call)\.?$/i.test(text.trim()) ||
    // After a name at most, so in the first line.
    /^(?:.*\s)?is (?:hosting a meeting|waiting for you in the meeting):/i.test(text.trim())
  );
}
