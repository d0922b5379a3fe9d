/*
 * Lets a person search, reword, mark and forget what is remembered about clients. The section
 * keeps the submitted words and hands them to the list, which reads its pages with
 * useClientMemories. A row sends its changes through useClientMemoryChange, and the client lists
 * are fetched anew once a change has settled, whether it worked or not. Words being edited live in
 * the store behind useRowEdit, not in the row, so they can still be shown when the memory itself
 * has left the list.
 */
import { useId, useState } from 'react';
import type { ClientMemory } from '#shared/records/sibbo.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './memory.module.css';
import { MemoryTextForm } from './memory-text-form.tsx';
import { useClientMemories, useClientMemoryChange } from './queries.ts';
import { useRowEdit, useRowsInEdit } from './row-edit.ts';
import { crmMemoryStatusTexts, memorySourceLabels } from './words.ts';

const MOST_LETTERS = 120;

export function ClientMemoriesSection() {
  const [typed, setTyped] = useState('');
  // The words last submitted, apart from those being typed: the list asks the server on submit,
  // not at each letter.
  const [words, setWords] = useState('');
  return (
    <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
      <h2>{translate('What Sibbo remembers about your clients, from Halvo CRM')}</h2>
      <form
        role="search"
        className={style.find}
        onSubmit={(event) => {
          // Otherwise the browser would send the form itself and load the page anew.
          event.preventDefault();
          // Spaces alone become '', which asks for the whole list again.
          setWords(typed.trim());
        }}
      >
        <TextField
          type="search"
          dir="auto"
          label={translate('Find a memory')}
          maxLength={MOST_LETTERS}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <Button type="submit" variant="secondary">
          {translate('Find')}
        </Button>
      </form>
      <FoundMemories words={words} />
    </section>
  );
}

/**
 * Picks one of four views, and the order matters: nothing loaded yet, a state other than ok,
 * nothing to show, then the rows.
 */
function FoundMemories({ words }: { words: string }) {
  const { data, error, hasNextPage, isFetchingNextPage, fetchNextPage } = useClientMemories(words);
  const inEdit = useRowsInEdit('client');
  // An error replaces the list only while there is no data. Later ones appear below the rows, so
  // the memories and any open edit stay on the page.
  if (!data) return error ? <ErrorNotice error={error} /> : <SkeletonRows rows={4} />;
  const state = data.pages[0]?.state ?? 'ok';
  if (state !== 'ok') return <Notice kind="info">{translate(crmMemoryStatusTexts[state])}</Notice>;
  const memories = data.pages.flatMap((page) => page.data);
  // Only the whole list can show that a memory is gone. With search words, or with more pages to
  // come, an id missing here may simply not be listed.
  const isAll = words === '' && !hasNextPage;
  // With a and b in edit, and b and c in the list, gone is [a]. An empty list makes every id in
  // edit count as gone.
  const gone = isAll ? inEdit.filter((id) => memories.every((memory) => memory.id !== id)) : [];
  // Checks gone too, or the empty text would hide words that somebody was still writing.
  if (memories.length === 0 && gone.length === 0) {
    return (
      <p role="status">
        {words === ''
          ? translate('Nothing yet. Sibbo remembers what you tell it about clients, and what it notices.')
          : translate('No memory has those words.')}
      </p>
    );
  }
  return (
    <>
      <ul className={classes(panel.rows, style.memories)}>
        {gone.map((id) => (
          <UnusedWords key={id} id={id} />
        ))}
        {memories.map((memory) => (
          <ClientMemoryRow key={memory.id} memory={memory} />
        ))}
      </ul>
      <ErrorNotice error={error} />
      {hasNextPage && (
        <div>
          <Button variant="secondary" busy={isFetchingNextPage} onClick={() => void fetchNextPage()}>
            {translate('Show more')}
          </Button>
        </div>
      )}
    </>
  );
}

/** Somebody has had Sibbo forget it while the person was putting it in other words. */
function UnusedWords({ id }: { id: string }) {
  // The empty start text is not used, since nothing here begins or changes an edit. Discard clears
  // the fields, which empties this row, and end also makes useRowsInEdit look again, so the id
  // drops out of gone.
  const { fields, end } = useRowEdit(`client.${id}`, { text: '' });
  return (
    fields && (
      <li>
        <p>
          <small>{translate('You were still writing this. It was not used:')}</small>
          <br />
          <span dir="auto">{fields.text}</span>
        </p>
        <div className={style.buttons}>
          <Button variant="ghost" size="sm" onClick={end}>
            {translate('Discard')}
          </Button>
        </div>
      </li>
    )
  );
}

function ClientMemoryRow({ memory }: { memory: ClientMemory }) {
  const { id, text: known, client, source, status, can } = memory;
  const { name } = client;
  const textId = useId();
  const toast = useToast();
  // The dialog closes when forgetting settles, also on failure; the error then shows in the row
  // itself.
  const [isAsking, setAsking] = useState(false);
  const edit = useRowEdit(`client.${id}`, { text: known });
  // The change tells what was done, as one mutation serves all the buttons. The edit ends only
  // once its text is saved, so a failed save leaves the words in the form. Opening an issue again
  // gives no toast.
  const changing = useClientMemoryChange((change) => {
    if ('forget' in change) toast(translate('Sibbo forgot it'));
    else if (change.text !== undefined) {
      edit.end();
      toast(translate('Saved'));
    } else if (change.status === 'sorted') toast(translate('Marked sorted'));
  });
  // The fields come from the store, so a row that is mounted again with an unfinished edit opens
  // as the form.
  if (edit.fields) {
    return (
      <li>
        <MemoryTextForm
          label={translate('What Sibbo remembers about {name}', { name })}
          edit={edit}
          saving={changing}
          onSave={(next) => changing.mutate({ id, text: next })}
        />
      </li>
    );
  }
  // Shared by the row's buttons. Their labels are the same in each row, so the description points
  // to the memory's text, and one running change disables them all.
  const small = {
    variant: 'ghost',
    size: 'sm',
    'aria-describedby': textId,
    disabled: changing.isPending,
  } as const;
  return (
    <li>
      <p id={textId}>
        <b dir="auto">{name}</b>
        <span dir="auto">{known}</span>
      </p>
      {source === 'noticed' && <Badge tone="lilac">{translate(memorySourceLabels.noticed)}</Badge>}
      {status === 'open' && <Badge tone="warn">{translate('Open issue')}</Badge>}
      {status === 'sorted' && <Badge tone="good">{translate('Sorted')}</Badge>}
      <div className={style.buttons}>
        {can.edit && (
          <Button {...small} autoFocus={edit.focus === 'button'} onClick={edit.begin}>
            {translate('Edit')}
          </Button>
        )}
        {can.edit && status !== null && (
          <Button
            {...small}
            onClick={() => changing.mutate({ id, status: status === 'open' ? 'sorted' : 'open' })}
          >
            {status === 'open' ? translate('Mark sorted') : translate('Open again')}
          </Button>
        )}
        {can.delete && (
          <Button {...small} onClick={() => setAsking(true)}>
            {translate('Forget')}
          </Button>
        )}
      </div>
      <ErrorNotice error={changing.error} />
      <ConfirmDialog
        open={isAsking}
        title={translate('Forget this about {name}?', { name })}
        text={translate('Everyone here loses it, and it is gone from Halvo CRM. This cannot be undone.')}
        confirmLabel={translate('Forget')}
        danger
        busy={changing.isPending}
        onConfirm={() => changing.mutate({ forget: id }, { onSettled: () => setAsking(false) })}
        onCancel={() => setAsking(false)}
      />
    </li>
  );
}
