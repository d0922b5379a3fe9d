/*
 * Lists the person's words that have a spelling for how they are heard, and lets them change or
 * forget each pair. Rows come from the voice words query. Both changes are answered with words
 * that are handed to showAnswer for that same query, so no mutation here asks for the list again.
 * An edit under way is kept by useRowEdit, with the same cancel handler and buttons as the memory
 * forms.
 */
import { useMutation } from '@tanstack/react-query';
import type { VoiceWord } from '#shared/records/voice.ts';
import {
  changeVoiceWord,
  removeVoiceWord,
  useVoiceWords,
  voiceWordsQuery,
} from '#web/foundation/dictation/queries.ts';
import { wordField } from '#web/foundation/dictation/word-texts.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './memory.module.css';
import { cancelEdit, EditButtons } from './memory-text-form.tsx';
import { useRowEdit } from './row-edit.ts';

/** The person's own words of dictation, as far as they are heard in another way. */
export function SpelledNamesSection() {
  const { data: words, error } = useVoiceWords();
  // Words with no soundsLike, or an empty one, are left out. Before loading, names stays
  // undefined, which shows the skeleton or error; an empty array shows the text for nothing yet.
  const names = words?.mine.filter(({ soundsLike }) => soundsLike);
  return (
    <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
      <h2>{translate('Names Sibbo spells for you')}</h2>
      <p>
        {translate(
          'When you fix a name in a meeting summary, Sibbo remembers it here. Only you have these. Sibbo uses them in your next meeting and when you dictate.',
        )}
      </p>
      {!names && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {names?.length === 0 && (
        <p>{translate('Nothing yet. Fix a name in a summary and it will show up here.')}</p>
      )}
      {names && names.length > 0 && (
        <ul className={classes(panel.rows, style.memories, style.names)}>
          {names.map((name) => (
            <SpelledNameRow key={name.id} name={name} />
          ))}
        </ul>
      )}
    </section>
  );
}

/**
 * The word's text is what gets written and soundsLike what is heard; the edit uses the names
 * writes and heard for them.
 */
function SpelledNameRow({ name: { id, text: writes, soundsLike } }: { name: VoiceWord }) {
  // The list has already left out words without it; the fallback gives the edit and the label a
  // plain string.
  const heard = soundsLike ?? '';
  const toast = useToast();
  // Both fields begin as they stand now, so changing one keeps the other.
  const edit = useRowEdit(`name.${id}`, { heard, writes });
  const saving = useMutation({
    mutationFn: (word: { text: string; soundsLike: string }) => changeVoiceWord(id, word),
    onSuccess: (words) => {
      // Handed over before the edit ends, because the plain row reads its words from the query and
      // not from the edit.
      void showAnswer(voiceWordsQuery, words);
      edit.end();
      toast(translate('Saved'));
    },
  });
  // Separate from saving, so its error shows in the plain row and not in the form. It takes no
  // argument, as the id comes from the row.
  const forgetting = useMutation({
    mutationFn: () => removeVoiceWord(id),
    onSuccess: (words) => {
      void showAnswer(voiceWordsQuery, words);
      toast(translate('Sibbo forgot it'));
    },
  });
  if (edit.fields) {
    // Trimmed only for sending: heard " Jon " and writes "John" go out as soundsLike "Jon" and
    // text "John", while the fields keep the spaces.
    const word = { text: edit.fields.writes.trim(), soundsLike: edit.fields.heard.trim() };
    // Both halves are needed. A word saved with an empty soundsLike would drop out of this list by
    // the filter above.
    const isReady = word.text !== '' && word.soundsLike !== '' && !saving.isPending;
    return (
      <li>
        <form
          noValidate
          className={style.edit}
          onSubmit={(event) => {
            event.preventDefault();
            // The form has noValidate, so the browser checks nothing and this is what holds back
            // an incomplete pair or a second save.
            if (isReady) saving.mutate(word);
          }}
        >
          <div className={panel.two}>
            <TextField
              {...wordField}
              autoFocus={edit.focus === 'field'}
              label={translate('Sibbo hears')}
              readOnly={saving.isPending}
              value={edit.fields.heard}
              onChange={({ target }) => edit.change({ heard: target.value })}
            />
            <TextField
              {...wordField}
              label={translate('Sibbo writes')}
              readOnly={saving.isPending}
              value={edit.fields.writes}
              onChange={({ target }) => edit.change({ writes: target.value })}
            />
          </div>
          <ErrorNotice error={saving.error} />
          <EditButtons isBusy={saving.isPending} isReady={isReady} onCancel={cancelEdit(edit, saving)} />
        </form>
      </li>
    );
  }
  // Reached only without an edit. Both texts come from the query's word, so the row shows what is
  // saved.
  return (
    <li>
      <p>{translate('heard “{heard}”, writes “{writes}”', { heard, writes })}</p>
      <div className={style.buttons}>
        <Button
          variant="ghost"
          size="sm"
          aria-label={translate('Edit {name}', { name: writes })}
          autoFocus={edit.focus === 'button'}
          onClick={edit.begin}
        >
          {translate('Edit')}
        </Button>
        <Button
          variant="ghost"
          size="sm"
          aria-label={translate('Forget {name}', { name: writes })}
          busy={forgetting.isPending}
          onClick={() => forgetting.mutate()}
        >
          {translate('Forget')}
        </Button>
      </div>
      <ErrorNotice error={forgetting.error} />
    </li>
  );
}
