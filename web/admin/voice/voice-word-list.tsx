/*
 * Shows the words of one scope with a tally against the limits and, for whoever may change them,
 * buttons to edit or remove a word. The words come in as a prop and are not copied into state
 * here, so the list changes when the caller's data does. A removal runs through one mutation, and
 * its answer is handed to the words query. A change opens a dialog for the word that was clicked.
 */
import { useMutation } from '@tanstack/react-query';
import { Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { VoiceWord, VoiceWordScope } from '#shared/records/voice.ts';
import { removeVoiceWord, voiceWordsQuery } from '#web/foundation/dictation/queries.ts';
import { VoiceWordDialog } from '#web/foundation/dictation/voice-word-dialog.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './voice-page.module.css';

type VoiceWordListProps = {
  scope: VoiceWordScope;
  words: readonly VoiceWord[];
  /**
   * Shows the pencil as well as the bin: without it the rows are plain text.
   */
  canRemove: boolean;
  /** How many it may hold, and how many of them with a sound. */
  limits: { words: number; sounds: number };
  /** What stands in place of no words. */
  empty: string;
};

export function VoiceWordList({ scope, words, canRemove, limits, empty }: VoiceWordListProps) {
  // The word whose dialog is open, or null while none is. The dialog starts from the word as it
  // was when clicked, with the `scope` of this list put over it.
  const [changed, setChanged] = useState<VoiceWord | null>(null);
  // One mutation serves all rows, so while a removal runs each bin is disabled, and a failure is
  // told once, below the list.
  const removing = useMutation({
    mutationFn: removeVoiceWord,
    // The answer of the removal goes straight to the query that the words come from; nothing is
    // cut out of the list by hand.
    onSuccess: (answer) => showAnswer(voiceWordsQuery, answer),
  });
  return (
    <>
      <p className={classes(text.small, text.muted)}>
        {translate('{count} of {max} words, {soundCount} of {maxSounds} with how they sound', {
          count: words.length,
          max: limits.words,
          soundCount: words.filter(({ soundsLike }) => soundsLike !== null).length,
          maxSounds: limits.sounds,
        })}
      </p>
      {words.length === 0 && <p className={text.muted}>{empty}</p>}
      <ul className={classes(panel.rows, style.words)}>
        {words.map((word) => (
          <li key={word.id}>
            <span>
              <b dir="auto">{word.text}</b>
              {word.soundsLike && (
                <small> · {translate('sounds like “{sound}”', { sound: word.soundsLike })}</small>
              )}
            </span>
            {canRemove && (
              <>
                <IconButton
                  size="sm"
                  label={translate('Change {word}', { word: word.text })}
                  icon={<Pencil />}
                  onClick={() => setChanged(word)}
                />
                <IconButton
                  size="sm"
                  label={translate('Remove {word}', { word: word.text })}
                  icon={<Trash2 />}
                  disabled={removing.isPending}
                  onClick={() => removing.mutate(word.id)}
                />
              </>
            )}
          </li>
        ))}
      </ul>
      <ErrorNotice error={removing.error} />
      {changed && <VoiceWordDialog start={{ ...changed, scope }} onClose={() => setChanged(null)} />}
    </>
  );
}
