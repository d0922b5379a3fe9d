/*
 * Serves the routes for reading, adding, changing and removing dictation words, a member's own and
 * the team's. Each change runs inside one `write` and answers with both lists read afresh, so the
 * page needs no second request. The rules of a list, such as its limits and having a word once,
 * are kept by `words.ts`; here it is decided who may touch which list, how a starter pack is added
 * and how a word reaches the person's other organizations.
 */
import { type Member, memberOf } from '#server/core/accounts.ts';
import { all, run, sql, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { AddedVoiceWord, AddedWordPack } from '#shared/records/voice.ts';
import {
  type NewVoiceWord,
  newVoiceWordRule,
  starterPackRule,
  voiceWordChangeRule,
} from '#shared/rules/dictation.ts';
import { sameWord } from '#shared/texts/whole-words.ts';
import { WORD_PACKS } from '#shared/vocabulary/word-packs.ts';
import {
  addWord,
  changeWord,
  listOf,
  roomIn,
  tellOfWords,
  voiceWords,
  type WordRow,
  wordsOf,
} from './words.ts';

/** People change their own words, and the team's where they are in charge. */
const changeableWord = recordOf<WordRow>(
  sql`voiceWords`,
  ({ organizationId, membershipId, permissions }) =>
    sql`organizationId = ${organizationId} and
        (membershipId = ${membershipId} or (membershipId is null and ${permissions.includes('varno.manage')}))`,
  'That word is not on the list any more.',
);

export const wordRoutes = [
  route('GET', '/voice/words', { can: 'chat.use' }, ({ member }) => voiceWords(member)),
  route('POST', '/voice/words', { can: 'chat.use', body: newVoiceWordRule }, ({ member, body }) =>
    write((): AddedVoiceWord => {
      // The route itself only asks for `chat.use`, since everybody may add to their own list, so
      // the team's list has to be guarded here.
      if (body.scope === 'team' && !member.permissions.includes('varno.manage')) {
        throw forbidden('Only Owners and Administrators change team words.');
      }
      // The list at hand comes first: if it refuses the word, the request ends before another
      // organization is looked at.
      const outcome = addWord(listOf(member, body.scope), wordOf(body));
      const elsewhere = body.everywhere && { elsewhere: addElsewhere(member, body) };
      return { ...voiceWords(member), outcome, ...elsewhere };
    }),
  ),
  route(
    'PATCH',
    '/voice/words/:word',
    { can: 'chat.use', sees: { word: changeableWord }, body: voiceWordChangeRule },
    ({ member, word, body }) =>
      write(() => {
        changeWord(word, body);
        return voiceWords(member);
      }),
  ),
  route(
    'DELETE',
    '/voice/words/:word',
    { can: 'chat.use', sees: { word: changeableWord } },
    ({ member, word }) =>
      write(() => {
        // The row was already matched against the member by `changeableWord`, so its id is enough.
        // The loaded `word` still tells afterwards whose list has changed.
        run(sql`delete from voiceWords where id = ${word.id}`);
        tellOfWords(word);
        return voiceWords(member);
      }),
  ),
  route('POST', '/voice/words/starter', { can: 'varno.manage', body: starterPackRule }, ({ member, body }) =>
    write((): AddedWordPack => {
      const list = listOf(member, 'team');
      const before = wordsOf(list);
      // A pack that is not found counts as empty, which adds nothing and answers 0.
      const missing = (WORD_PACKS.find(({ key }) => key === body.pack)?.words ?? []).filter(
        ({ text }) => !before.some((known) => sameWord(known.text, text)),
      );
      const room = roomIn(list, before);
      // Checked for the whole pack before the first insert, so it goes in completely or not at
      // all: 51 missing words and room for 40 add none.
      if (missing.length > room.words) {
        throw new Refusal(422, 'full', 'The list has no room for all of these words. Remove some first.');
      }
      for (const { text, soundsLike } of missing) {
        // A word without its sound is still spelt right.
        const hasRoom = soundsLike !== null && room.sounds > 0;
        // Counted down by hand, as `room` was worked out once before the loop. With room for two
        // sounds, the first two words that have one keep it and the rest are added without.
        if (hasRoom) room.sounds -= 1;
        addWord(list, { text, soundsLike: hasRoom ? soundsLike : null });
      }
      return { ...voiceWords(member), added: missing.length };
    }),
  ),
];

/**
 * Picks the two fields a list stores, leaving out `scope` and `everywhere`; a sound that was not
 * sent becomes null.
 */
const wordOf = ({ text, soundsLike = null }: NewVoiceWord) => ({ text, soundsLike });

/** On the same list in the person's other organizations: their own, or the team's where they are in charge there, too. */
function addElsewhere(member: Member, word: NewVoiceWord): NonNullable<AddedVoiceWord['elsewhere']> {
  const others = all<{ organizationId: string; name: string }>(
    sql`select organizationId, name from members join organizations on organizations.id = organizationId
        where userId = ${member.userId} and organizationId <> ${member.organizationId} and not guest
        order by name`,
  );
  // The filter does the adding as it goes: true means that the organization was skipped, false
  // that its list has the word, whether new or there before.
  const skipped = others.filter(({ organizationId }) => {
    // Permissions differ from one organization to the next, so the member is looked up again for
    // each.
    const there = memberOf({ ...member, organizationId });
    const needed = word.scope === 'team' ? 'varno.manage' : 'chat.use';
    if (!there?.permissions.includes(needed) || there.authenticatorMissing) return true;
    try {
      addWord(listOf(there, word.scope), wordOf(word));
      return false;
    } catch (error) {
      // A refusal, such as a full list, only skips this organization. `addWord` refuses before it
      // stores anything, so nothing is left half done there. Other errors go on and end the whole
      // write.
      if (error instanceof Refusal) return true;
      throw error;
    }
  });
  return {
    done: others.length - skipped.length,
    ...(skipped.length > 0 && { skipped: skipped.map(({ name }) => name).join(', ') }),
  };
}
