/*
 * Holds what the fields for Voice words share, decides which sound is worth keeping, and builds
 * the sentence told after a word was added. That sentence begins with what happened in the chosen
 * list; a part about other organizations follows if the answer has one. The second part brings its
 * own comma or bracket, so the two are joined without anything between them.
 */
import type { AddedVoiceWord, VoiceWordScope } from '#shared/records/voice.ts';
import { sameWord } from '#shared/texts/whole-words.ts';
import { CUSTOM_WORD_LIMITS } from '#shared/vocabulary/dictation.ts';
import { translate } from '../words.ts';

/** What all fields for such words have. */
export const wordField = {
  maxLength: CUSTOM_WORD_LIMITS.chars,
  autoComplete: 'off',
  spellCheck: false,
  dir: 'auto',
} as const;

/** What became of a word that somebody added. */
export function voiceWordOutcomeText(
  { outcome, elsewhere }: Pick<AddedVoiceWord, 'outcome' | 'elsewhere'>,
  word: string,
  scope: VoiceWordScope,
): string {
  return `${said(outcome, word, scope === 'team')}${elsewhere ? saidOfOthers(elsewhere, scope) : ''}`;
}

function said(outcome: AddedVoiceWord['outcome'], word: string, isTeam: boolean): string {
  if (outcome === 'added') {
    return isTeam
      ? translate('Added “{word}” to the team’s Voice words', { word })
      : translate('Added “{word}” to your Voice words', { word });
  }
  if (outcome === 'changed') {
    return isTeam
      ? translate('“{word}” was on the team’s list: how it sounds is changed', { word })
      : translate('“{word}” was on your list: how it sounds is changed', { word });
  }
  // Any outcome but the two above ends here, as a word that was on the list already.
  return isTeam
    ? translate('“{word}” is on the team’s list already', { word })
    : translate('“{word}” is on your list already', { word });
}

function saidOfOthers(
  { done, skipped }: NonNullable<AddedVoiceWord['elsewhere']>,
  scope: VoiceWordScope,
): string {
  const others =
    done === 1
      ? translate(', and in 1 other organization')
      : translate(', and in {count} other organizations', { count: done });
  const why =
    scope === 'team'
      ? translate('only Owners and Administrators change team words, and a list can be full')
      : translate('a list was full');
  const missing = skipped ? translate(' (not in {where}: {why})', { where: skipped, why }) : '';
  // With `done` 2 and something skipped for a personal word, this gives “, and in 2 other
  // organizations (not in …: a list was full)”. With `done` 0 only the bracket is left.
  return (done > 0 ? others : '') + missing;
}

/** How a word sounds, where it does not sound as it is written. */
export function soundOf(word: string, soundsLike: string): string | null {
  // Null stands for no sound of its own: nothing but spaces, or what `sameWord` takes for the word
  // itself.
  const sound = soundsLike.trim();
  return sound === '' || sameWord(sound, word) ? null : sound;
}
