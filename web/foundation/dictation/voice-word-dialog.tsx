/*
 * Shows a form that adds a word to the Voice words, or changes or removes one that has an id.
 * Saving sends the texts to the server, puts the list from the answer into the query cache, closes
 * the dialog and only then corrects the text box that the word was picked from. The toast comes
 * last, because its words depend on whether that correction worked. While saving or removing runs,
 * the buttons for both are held back, and a failure leaves the dialog open with its error.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { flushSync } from 'react-dom';
import type { AddedVoiceWord, VoiceWord, VoiceWordScope, VoiceWords } from '#shared/records/voice.ts';
import { countWholeWord, replaceSelectedWord, replaceWordEverywhere } from '#shared/texts/whole-words.ts';
import { inEnglish } from '#shared/words.ts';
import { editBox } from '../compose/edit-box.ts';
import text from '../look/text.module.css';
import { useCan } from '../me.tsx';
import { showAnswer } from '../query-cache.ts';
import { BesidePage } from '../ui/beside-page.tsx';
import { Button } from '../ui/button.tsx';
import { RadioChoices, TextField } from '../ui/fields.tsx';
import { Modal } from '../ui/modal.tsx';
import { ErrorNotice } from '../ui/notice.tsx';
import { useToast } from '../ui/toasts.tsx';
import { translate } from '../words.ts';
import style from './dictation.module.css';
import { addVoiceWord, changeVoiceWord, removeVoiceWord, voiceWordsQuery } from './queries.ts';
import type { SelectedWord } from './use-selected-word.ts';
import { soundOf, voiceWordOutcomeText, wordField } from './word-texts.ts';

/** A word of a list, or a new one, which has no id yet. */
export type VoiceWordStart = Omit<VoiceWord, 'id'> & { id?: string; scope: VoiceWordScope };

type VoiceWordDialogProps = {
  start: VoiceWordStart;
  /** The word is wrong there and is put right, too. */
  fixIn?: SelectedWord | undefined;
  onClose: () => void;
};

/**
 * `all` travels with the answer so that `onSuccess` knows which button was pressed. The fields of
 * an added word are optional, as the same type also serves for a change.
 */
type Saved = { answer: VoiceWords & Partial<AddedVoiceWord>; all: boolean };

/** Teaches Voice a word, or changes one that it knows. */
export function VoiceWordDialog({ start, fixIn, onClose }: VoiceWordDialogProps) {
  const { id } = start;
  const titleId = useId();
  const toast = useToast();
  const manages = useCan()('varno.manage');
  // `start` fills these states at the first drawing only. To show another word, the dialog has to
  // be mounted anew.
  const [word, setWord] = useState(start.text);
  const [sounds, setSounds] = useState(start.soundsLike ?? '');
  const [scope, setScope] = useState(start.scope);
  const right = word.trim();
  // What is looked for in the box: the sound that was typed, or else the word selected there. If
  // “zero” was selected and “P zero four twenty” is typed, the whole phrase is the target.
  const target = sounds.trim() || (fixIn?.word ?? '');
  // Counted again with each drawing, so it follows what is typed as the sound. It stays 0 for a
  // known word or without a box, and the button that fixes all needs at least 2.
  const count = fixIn && !id ? countWholeWord(fixIn.box.value, target) : 0;

  const saving = useMutation({
    mutationFn: async (all: boolean): Promise<Saved> => {
      const texts = { text: right, soundsLike: soundOf(right, sounds) };
      // A change sends no scope: only a new word can choose its list, and the choice is not shown
      // for one with an id.
      const answer = id ? await changeVoiceWord(id, texts) : await addVoiceWord({ ...texts, scope });
      return { answer, all };
    },
    // `outcome` and `elsewhere` tell only about this one saving, so they are taken off before the
    // rest goes into the cache as the list.
    onSuccess: ({ answer: { outcome, elsewhere, ...words }, all }) => {
      void showAnswer(voiceWordsQuery, words);
      // Behind a dialog the box cannot be changed.
      flushSync(onClose);
      // `flushSync` has React take the dialog down before this line runs; a plain `onClose()`
      // could leave it standing until the handler is over. A changed word stops at `!id`, so it
      // never touches the box.
      const isFixed = fixIn !== undefined && !id && putRight(fixIn, { target, right, all });
      const said = outcome
        ? voiceWordOutcomeText({ outcome, elsewhere }, right, scope)
        : translate('Saved “{word}”', { word: right });
      // With a `count` of 3, the toast adds “Fixed all 3 in the box.” After a single correction,
      // or when the box did not take the text, it tells only what became of the word.
      toast(
        isFixed && all && count > 1
          ? translate('{said}. Fixed all {count} in the box.', { said, count })
          : said,
      );
    },
  });
  // The id comes as an argument because it may be undefined out here, while the button that
  // removes exists only where there is one. The toast names `start.text`, whatever was typed into
  // the field since.
  const removing = useMutation({
    mutationFn: (wordId: string) => removeVoiceWord(wordId),
    onSuccess: (words) => {
      void showAnswer(voiceWordsQuery, words);
      onClose();
      toast(translate('Removed “{word}”', { word: start.text }));
    },
  });
  // Either request blocks the other, and also closing, so the dialog is still there to show an
  // error when the request fails.
  const isBusy = saving.isPending || removing.isPending;
  const close = () => {
    if (!isBusy) onClose();
  };
  // Submitting the form comes here with `false`, the button that fixes all with `true`. A word of
  // nothing but spaces is not sent, since `right` is trimmed.
  const save = (all: boolean) => {
    if (right !== '' && !isBusy) saving.mutate(all);
  };
  // Outside of the composer's own form.
  return (
    <BesidePage>
      <Modal open onDismiss={close} labelledBy={titleId} className={style.dialog}>
        <form
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            // React passes events up the tree of components, not that of the page. Without this,
            // the submit could still reach the form of a composer that holds this dialog, although
            // it is drawn outside of it.
            event.stopPropagation();
            save(false);
          }}
        >
          <h2 id={titleId}>{id ? translate('Change a Voice word') : translate('Add to Voice words')}</h2>
          <TextField
            {...wordField}
            autoFocus={start.text === ''}
            label={translate('Word')}
            hint={translate('As it should be written.')}
            value={word}
            onChange={({ target: { value } }) => setWord(value)}
          />
          <TextField
            {...wordField}
            autoFocus={start.text !== ''}
            optional
            label={translate('Sounds like')}
            placeholder={translate('For example “P zero four twenty”')}
            hint={<SoundHint />}
            value={sounds}
            onChange={({ target: { value } }) => setSounds(value)}
          />
          {id && (
            <p className={text.soft}>
              {scope === 'team'
                ? translate('A team word: used for everyone here.')
                : translate('One of your words: only for your own dictation.')}
            </p>
          )}
          {!id && manages && (
            <RadioChoices
              legend={translate('Add it to')}
              name={`${titleId}-scope`}
              value={scope}
              onChange={setScope}
              options={[
                { value: 'mine', label: translate('My words, only for me') },
                { value: 'team', label: translate('Team words, for everyone here') },
              ]}
            />
          )}
          <ErrorNotice error={saving.error ?? removing.error} />
          <div className={style.actions}>
            <Button type="submit" busy={saving.isPending} disabled={right === '' || isBusy}>
              {id ? translate('Save') : translate('Add')}
            </Button>
            {count > 1 && (
              <Button variant="secondary" disabled={right === '' || isBusy} onClick={() => save(true)}>
                {translate('Add and fix all {count}', { count })}
              </Button>
            )}
            <Button variant="secondary" disabled={isBusy} onClick={close}>
              {translate('Cancel')}
            </Button>
            {id && (
              <Button variant="danger" disabled={isBusy} onClick={() => removing.mutate(id)}>
                {translate('Remove')}
              </Button>
            )}
          </div>
        </form>
      </Modal>
    </BesidePage>
  );
}

/** Names and codes are the same in every language; what is around them is not. */
const SoundHint = () => (
  <>
    {translate('How it is said, written as it sounds, or what Voice wrote by mistake. For example:')}{' '}
    <b>{inEnglish('Siobhan')}</b> {translate('sounds like “{sound}”', { sound: 'Shivawn' })}
    {translate(', ')}
    <b>{inEnglish('P0420')}</b> {translate('sounds like “{sound}”', { sound: 'P zero four twenty' })}.{' '}
    {translate('Leave it empty if Voice only needs the spelling.')}
  </>
);

/** Answers whether the box took it. */
function putRight(
  { box, start, end }: SelectedWord,
  { target, right, all }: { target: string; right: string; all: boolean },
): boolean {
  return editBox(box, (written, _, caret) => {
    const fixed = all
      ? replaceWordEverywhere(written, target, right)
      : replaceSelectedWord(written, start, end, target, right);
    // Keeps the caret as far from the end of the text as it was. If “P zero four twenty” becomes
    // “P0420”, a text of 40 letters shrinks to 27, and a caret at 30 goes to 17. A caret at 5
    // would land at -8, so 0 is the least. Equal `start` and `end` leave nothing selected.
    const place = Math.max(0, caret + fixed.length - written.length);
    return { text: fixed, start: place, end: place };
  });
}
