/*
 * Asks for the right spelling of one misheard word, saves it to a word list and hands the outcome
 * to its caller. The fields feed `submit`, which starts the mutation only when both texts pass
 * their checks. The server's answer goes into the cached word list, and its outcome picks the
 * message that leaves through `onFixed`. A failed request leaves the form in place with the error
 * shown, except for a word that is known already, which counts as done.
 */
import { useMutation } from '@tanstack/react-query';
import { type KeyboardEvent, useId, useState } from 'react';
import type { VoiceWordScope } from '#shared/records/voice.ts';
import { CUSTOM_WORD_LIMITS } from '#shared/vocabulary/dictation.ts';
import { ApiError } from '../api.ts';
import text from '../look/text.module.css';
import { showAnswer } from '../query-cache.ts';
import { Button } from '../ui/button.tsx';
import { RadioChoices, TextField } from '../ui/fields.tsx';
import { ErrorNotice } from '../ui/notice.tsx';
import { translate } from '../words.ts';
import style from './dictation.module.css';
import { addVoiceWord, useVoiceWords, voiceWordsQuery } from './queries.ts';
import { soundOf, wordField } from './word-texts.ts';

/**
 * `right` and `sound` come trimmed, and `sound` may be empty. `message` is already translated and
 * ready to show.
 */
export type FixedWord = { right: string; sound: string; message: string };

type FixWordFormProps = {
  /** As Voice wrote it. */
  word: string;
  onCancel: () => void;
  onFixed: (fixed: FixedWord) => void;
};

const { chars: limit } = CUSTOM_WORD_LIMITS;

/** `what`: the thing to type, as the sentence has it. */
export function fixWordError(value: string, what: string): string | undefined {
  // Spaces at either end do not count, so a value of spaces alone is treated as empty. A value of
  // exactly `limit` characters still passes.
  const length = value.trim().length;
  if (length === 0) return translate('Type {what}.', { what });
  return length > limit ? translate('Keep it to {limit} characters.', { limit }) : undefined;
}

/** Asks for the right word. No form of its own: it stands in that of the composer. */
export function FixWordForm({ word, onCancel, onFixed }: FixWordFormProps) {
  const name = useId();
  // Until the list has loaded this is undefined. Then neither the choice of list nor the note
  // about team words shows, and the scope stays 'mine'.
  const words = useVoiceWords().data;
  const [right, setRight] = useState('');
  // Begins as what Voice wrote, so that often only the right spelling is left to type.
  const [sounds, setSounds] = useState(word);
  const [scope, setScope] = useState<VoiceWordScope>('mine');
  // Errors stay hidden until the first try to submit. After that they follow the typing.
  const [isTried, setTried] = useState(false);
  const rightError = fixWordError(right, translate('how it is spelt'));
  // Unlike the spelling, the sound may be left empty, so only its length is checked.
  const soundsError =
    sounds.trim().length > limit ? translate('Keep it to {limit} characters.', { limit }) : undefined;

  const tell = (message: string) => onFixed({ right: right.trim(), sound: sounds.trim(), message });
  const saving = useMutation({
    mutationFn: async () => {
      // The server gets the sound by way of `soundOf`, while `tell` gives the caller the plain
      // trimmed one to look for in the text.
      const typed = { text: right.trim(), soundsLike: soundOf(right, sounds), scope };
      try {
        // `outcome` and `elsewhere` are taken off so that only the rest goes into the cache of
        // `voiceWordsQuery`.
        const { outcome, elsewhere: _, ...answer } = await addVoiceWord(typed);
        void showAnswer(voiceWordsQuery, answer);
        return outcome;
      } catch (error) {
        // A word that is on the list already is no failure here: the text still needs its fix.
        // Every other error goes on to the notice below the fields.
        if (error instanceof ApiError && error.code === 'known') return 'already';
        throw error;
      }
    },
    onSuccess: (outcome) => {
      const where = scope === 'team' ? translate('Team words') : translate('My words');
      if (outcome === 'already') tell(translate('Already on the list; fixed here.'));
      else if (outcome === 'changed') tell(translate('Changed in {where}.', { where }));
      else tell(translate('Added to {where}.', { where }));
    },
  });
  function submit() {
    setTried(true);
    // Enter reaches this as well as the button, so the pending check is what stops a second save
    // while the first is under way.
    if (!rightError && !soundsError && !saving.isPending) saving.mutate();
  }
  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it: they accept or drop its
    // suggestion and must not submit or close the form.
    if (event.nativeEvent.isComposing) return;
    // On a button, Enter has to keep its ordinary effect. Otherwise pressing it on Cancel would
    // save the word.
    const isInField = event.target instanceof HTMLInputElement;
    if (event.key === 'Escape') onCancel();
    else if (event.key === 'Enter' && isInField) submit();
    else return;
    // These fields stand inside the composer's form, where Enter could submit the message itself.
    // Other keys have returned by now and pass through untouched.
    event.preventDefault();
    event.stopPropagation();
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- hears of its fields
    <div className={style.form} onKeyDown={onKeyDown}>
      <div className={style.fields}>
        <TextField
          {...wordField}
          autoFocus
          label={translate("How it's spelt")}
          error={isTried && rightError}
          value={right}
          onChange={({ target }) => setRight(target.value)}
        />
        <TextField
          {...wordField}
          label={translate('How it sounds')}
          hint={translate(
            "What Voice wrote, or how it is said. Add the next word if it is two, like 'zoom wheels'.",
          )}
          error={isTried && soundsError}
          value={sounds}
          onChange={({ target }) => setSounds(target.value)}
        />
      </div>
      {words?.canManageTeam ? (
        <RadioChoices
          legend={translate('Add to')}
          name={name}
          value={scope}
          onChange={setScope}
          options={[
            { value: 'mine', label: translate('My words') },
            { value: 'team', label: translate('Team words') },
          ]}
        />
      ) : (
        words && (
          <p className={text.muted}>{translate('Team words are kept by Owners and Administrators.')}</p>
        )
      )}
      <ErrorNotice error={saving.error} />
      <div className={style.actions}>
        <Button size="sm" busy={saving.isPending} onClick={submit}>
          {translate('Add and fix')}
        </Button>
        <Button variant="ghost" size="sm" onClick={onCancel}>
          {translate('Cancel')}
        </Button>
      </div>
    </div>
  );
}
