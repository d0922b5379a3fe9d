/** The words that dictation should know: the team's, and each person's own. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { all, insert, type Sql, sql, update } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { AddedVoiceWord, VoiceWord, VoiceWordScope, VoiceWords } from '#shared/records/voice.ts';
import { sameWord } from '#shared/texts/whole-words.ts';
import { CUSTOM_WORD_LIMITS } from '#shared/vocabulary/dictation.ts';

/**
 * The table has no unique key on the text. That a word is on a list once is kept by `addWord` and
 * `changeWord`, so other inserts must check it themselves.
 */
export const wordTables = {
  'words for dictation': `
  create table voiceWords (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text references memberships on delete cascade,   -- null: the team's
    text text not null,
    soundsLike text
  ) strict, without rowid;
  create index voiceWordsOfTeam on voiceWords (organizationId, membershipId);`,
};

/** One list: of a team, or of a person where `membershipId` is given. */
type WordList = { organizationId: string; membershipId: string | null };
export type WordRow = VoiceWord & WordList;
type NewWord = Pick<VoiceWord, 'text' | 'soundsLike'>;

/**
 * The one place where a scope becomes a row's owner: “mine” keeps the membership, and “team” turns
 * it into null.
 */
export const listOf = (
  { organizationId, membershipId }: Pick<Member, 'organizationId' | 'membershipId'>,
  scope: VoiceWordScope,
): WordList => ({ organizationId, membershipId: scope === 'mine' ? membershipId : null });

/**
 * `is` and not `=`, because in SQL `= null` matches no row and the team's list would always look
 * empty.
 */
const ofList = ({ organizationId, membershipId }: WordList): Sql =>
  sql`organizationId = ${organizationId} and membershipId is ${membershipId}`;

export const wordsOf = (list: WordList): VoiceWord[] =>
  all(sql`select id, text, soundsLike from voiceWords where ${ofList(list)} order by text collate nocase`);

/** For what a person says: their own words come before the team's. */
export const wordsFor = (person: Pick<Member, 'organizationId' | 'membershipId'>): VoiceWord[] => [
  ...wordsOf(listOf(person, 'mine')),
  ...wordsOf(listOf(person, 'team')),
];

/**
 * Reads both lists from the database at each call, so within a write it has to come after the
 * change to show it.
 */
export function voiceWords(member: Member): VoiceWords {
  const { team, teamSounds, mine, mineSounds } = CUSTOM_WORD_LIMITS;
  return {
    team: wordsOf(listOf(member, 'team')),
    mine: wordsOf(listOf(member, 'mine')),
    limits: { team, teamSounds, mine, mineSounds },
    canManageTeam: member.permissions.includes('varno.manage'),
  };
}

/** Part of a write. A word that is there already may get another sound. */
export function addWord(list: WordList, { text, soundsLike }: NewWord): AddedVoiceWord['outcome'] {
  // Adding “duramax” with the sound “dura max” where “Duramax” has none finds the known word,
  // respells it, gives it the sound and answers “changed”.
  const words = wordsOf(list);
  const known = words.find((word) => sameWord(word.text, text));
  const sound = soundOf(text, soundsLike);
  if (!known) {
    // The limits are checked on the list as it would become, with the new word in it, and before
    // the insert.
    needRoom(list, [...words, { text, soundsLike: sound }]);
    insert('voiceWords', { id: randomUUID(), ...list, text, soundsLike: sound });
    tellOfWords(list);
    return 'added';
  }
  // Leaving the sound out never clears one; only `changeWord` with an explicit null does that.
  const isNewSound = sound !== null && sound !== known.soundsLike;
  if (!isNewSound && text === known.text) return 'already';
  // The sound is passed on only if it is new, as a missing one means “keep”. A change of spelling
  // alone is stored too, but still answers “already”.
  changeWord({ ...list, ...known }, { text, ...(isNewSound && { soundsLike: sound }) });
  return isNewSound ? 'changed' : 'already';
}

/** Part of a write. */
export function changeWord(word: WordRow, change: { text?: string; soundsLike?: string | null }): void {
  // Without the word itself, so that changing only its capitals does not clash with its own row.
  const others = wordsOf(word).filter(({ id }) => id !== word.id);
  const text = change.text ?? word.text;
  // Undefined keeps the old sound and null removes it. Either way it is compared with the new
  // text: a word renamed to what it sounded like loses its sound.
  const soundsLike = soundOf(text, change.soundsLike === undefined ? word.soundsLike : change.soundsLike);
  if (others.some((other) => sameWord(other.text, text))) {
    throw new Refusal(409, 'known', `“${text}” is already on the list.`, ['text']);
  }
  // The number of words stays the same here, but a word that gains a sound can exceed the limit
  // for sounds.
  needRoom(word, [...others, { text, soundsLike }]);
  update('voiceWords', { text, soundsLike }, sql`id = ${word.id}`);
  tellOfWords(word);
}

/** What sounds as it is written needs no sound. */
const soundOf = (text: string, soundsLike: string | null) =>
  soundsLike === null || sameWord(soundsLike, text) ? null : soundsLike;

/** How many more words a list takes, and how many more with a sound. */
export function roomIn(list: WordList, words: readonly NewWord[]): { words: number; sounds: number } {
  // A null membership marks the team's list, which has limits of its own. The results can be
  // negative when `words` is already over them, and `needRoom` relies on that.
  const { team, teamSounds, mine, mineSounds } = CUSTOM_WORD_LIMITS;
  const [most, mostSounds] = list.membershipId === null ? [team, teamSounds] : [mine, mineSounds];
  return {
    words: most - words.length,
    sounds: mostSounds - words.filter(({ soundsLike }) => soundsLike !== null).length,
  };
}

/**
 * Expects the list as it will be after the change. Exactly full leaves a room of 0 and passes; one
 * more gives -1 and is refused.
 */
function needRoom(list: WordList, words: readonly NewWord[]): void {
  const room = roomIn(list, words);
  if (room.words < 0) throw new Refusal(422, 'full', 'The list is full. Remove a word first.');
  if (room.sounds < 0) {
    throw new Refusal(
      422,
      'full',
      'No more words can have a sound on this list. Remove one, or leave the sound empty.',
      ['soundsLike'],
    );
  }
}

/**
 * News of the team's list goes to the whole organization, that of a person's own list to their
 * membership alone. The event carries no words, only that they have changed.
 */
export function tellOfWords({ organizationId, membershipId }: WordList): void {
  const audience = membershipId === null ? { organizationId } : { membershipIds: [membershipId] };
  emit(audience, { type: 'voice_words' });
}
