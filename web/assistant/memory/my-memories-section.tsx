/*
 * Lists what is remembered about the person, and lets them reword, forget, restore and add to it.
 * Rows and the form at the bottom send their changes through useMyMemoryChange, which has the list
 * fetched anew afterwards. Edits under way live in the store behind useRowEdit, and the list is
 * built from both, so an unfinished edit keeps its row even if the memory is gone.
 */
import { useId, useRef } from 'react';
import type { OwnMemory } from '#shared/records/sibbo.ts';
import { sibboMemoryLimits } from '#shared/vocabulary/sibbo.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './memory.module.css';
import { MemoryTextForm } from './memory-text-form.tsx';
import { rememberAgain, useMyMemories, useMyMemoryChange } from './queries.ts';
import { useRowEdit, useRowsInEdit } from './row-edit.ts';
import { memoryEmailCheck, memorySourceLabels } from './words.ts';

export function MyMemoriesSection() {
  const { data, error } = useMyMemories();
  const inEdit = useRowsInEdit('mine');
  // What was forgotten in another window is still there for whoever is putting it in other words.
  const gone = inEdit.filter((id) => data?.every((memory) => memory.id !== id));
  // Gone ids get a row with empty text, ahead of the rest: with a and b in edit and b and c
  // loaded, the list is a, b, c. Row a finds its words in the store by its id. Until data has
  // loaded nothing counts as gone.
  const memories = data && [...gone.map((id): OwnMemory => ({ id, text: '', source: 'person' })), ...data];
  return (
    <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
      <h2>{translate('Only you see what Sibbo remembers about you')}</h2>
      {!memories && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={3} />)}
      {memories?.length === 0 && (
        <p>
          {translate(
            'Nothing yet. Add something Sibbo should know about you, like when you do your invoices.',
          )}
        </p>
      )}
      {memories && memories.length > 0 && (
        <ul className={classes(panel.rows, style.memories)}>
          {memories.map((memory) => (
            <MyMemoryRow key={memory.id} memory={memory} />
          ))}
        </ul>
      )}
      <AddMemoryForm />
    </section>
  );
}

/**
 * Saving and forgetting are two separate mutations, so the form shows only the error of saving and
 * the plain row only that of forgetting.
 */
function MyMemoryRow({ memory }: { memory: OwnMemory }) {
  const { id, text: known, source } = memory;
  const textId = useId();
  const toast = useToast();
  const edit = useRowEdit(`mine.${id}`, { text: known });
  // Runs only on success, so after a failed save the form stays open with its words.
  const saving = useMyMemoryChange(() => {
    edit.end();
    toast(translate('Saved'));
  });
  const restoring = useAction(rememberAgain);
  const forgetting = useMyMemoryChange(() =>
    toast(translate('Sibbo forgot it'), 'ok', {
      label: translate('Undo'),
      // The toast can outlast the row. This closure holds the memory as it was, so its text and
      // source are still at hand to restore it.
      onClick: () => restoring.mutate(memory),
    }),
  );
  // Comes before the check for empty text: a gone memory has no text of its own but must still
  // show its form.
  if (edit.fields) {
    return (
      <li>
        <MemoryTextForm
          label={translate('What Sibbo remembers')}
          edit={edit}
          saving={saving}
          onSave={(next) => saving.mutate({ id, text: next })}
        />
      </li>
    );
  }
  // Empty text marks a row that was kept only for its edit. Once that has ended, by saving or
  // cancelling, there is nothing left to show.
  if (known === '') return null;
  return (
    <li>
      <p id={textId} dir="auto">
        {known}
      </p>
      <Badge tone={source === 'noticed' ? 'lilac' : 'sky'}>{translate(memorySourceLabels[source])}</Badge>
      <div className={style.buttons}>
        <Button
          variant="ghost"
          size="sm"
          aria-describedby={textId}
          autoFocus={edit.focus === 'button'}
          onClick={edit.begin}
        >
          {translate('Edit')}
        </Button>
        <Button
          variant="ghost"
          size="sm"
          aria-describedby={textId}
          busy={forgetting.isPending}
          onClick={() => forgetting.mutate({ forget: id })}
        >
          {translate('Forget')}
        </Button>
      </div>
      <ErrorNotice error={forgetting.error} />
    </li>
  );
}

/**
 * One object for both the start and the reset of the form.
 */
const NOTHING = { text: '' };

function AddMemoryForm() {
  const toast = useToast();
  const box = useRef<HTMLTextAreaElement>(null);
  const { form, change: write, store } = useUnsentForm('memory.new', NOTHING);
  const said = form.text.trim();
  const adding = useMyMemoryChange((change) => {
    // Whoever writes the next one already goes on with that.
    store.set((now) => ('add' in change && now.text.trim() === change.add ? NOTHING : now));
    toast(translate('Saved'));
    box.current?.focus();
  });
  const error = memoryEmailCheck(form.text);
  // Leaves out whether a request is running, as the box stays open for typing meanwhile.
  const isReady = said !== '' && !error;
  return (
    <form
      className={style.add}
      onSubmit={(event) => {
        event.preventDefault();
        // The running request is checked here, so a second submit does not add the same words
        // twice.
        if (isReady && !adding.isPending) adding.mutate({ add: said });
      }}
    >
      <TextArea
        ref={box}
        rows={2}
        dir="auto"
        label={translate('Something Sibbo should remember about you')}
        placeholder={translate('e.g. I do the invoices on Fridays')}
        maxLength={sibboMemoryLimits.memoryText}
        error={error}
        value={form.text}
        onChange={({ target }) => write({ text: target.value })}
      />
      <ErrorNotice error={adding.error} />
      <div>
        <Button type="submit" variant="secondary" busy={adding.isPending} disabled={!isReady}>
          {translate('Add')}
        </Button>
      </div>
    </form>
  );
}
