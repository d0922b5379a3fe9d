/*
 * Draws the editor of questions with answers and of the price list, and saves both together. The
 * unsent form holds no rows of its own accord but only the edits, which are laid over the saved
 * rows on each draw. Fields write through `put` and `remove` into that store; saving sends the
 * edits, and once they are saved, those made meanwhile remain. The two callbacks keep their
 * identity while somebody types, which lets the memoized rows skip drawing.
 */
import { useMutation } from '@tanstack/react-query';
import { Plus } from 'lucide-react';
import { memo, useCallback, useId, useRef } from 'react';
import type { KnowledgeRow } from '#shared/records/live-chat-assistant.ts';
import { KNOWLEDGE_ANSWER_MAX, LIVE_CHAT_LIMITS } from '#shared/vocabulary/live-chat.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './assistant.module.css';
import { type Edits, editsSince, NO_EDITS, putEntry, removeEntry, withEdits } from './edits.ts';
import { saveKnowledge, useSavedKnowledge } from './queries.ts';

type Rows = readonly KnowledgeRow[];
/**
 * One shared array rather than a fresh one per draw: it ends up among the dependencies of `put`,
 * and a new identity there would redraw every row.
 */
const NOTHING: Rows = [];

/** Questions with their answers, and a price list, from which Halvo Qimo answers visitors. Saved by itself. */
export function LiveChatKnowledgeEditor() {
  const saved = useSavedKnowledge();
  const { form, store, wasWritten, clear } = useUnsentForm<Edits<KnowledgeRow>>('live-chat-edits', NO_EDITS);
  const toast = useToast();
  const known = saved.data?.items ?? NOTHING;
  // The saved rows with this person's edits laid over them. The limit and the check for missing
  // words count this merged list, both kinds together.
  const rows = withEdits(known, form);
  const isFull = rows.length >= LIVE_CHAT_LIMITS.knowledge;
  const lacksWords = rows.some(isUnfinished);
  const saving = useMutation({
    // Rows are trimmed only for the request. `sent` below still holds the objects from the store,
    // which `editsSince` needs, since it compares rows by identity.
    mutationFn: ({ put, removed }: Edits<KnowledgeRow>) =>
      saveKnowledge({ put: put.map(trimmedRow), removed }),
    onSuccess: (_, sent) => {
      // Works on the store's present edits, not on those of the last draw. A row typed in since
      // sending is a new object and stays unsent; one left alone is the same object and drops out.
      store.set((now) => editsSince(now, sent));
      toast(translate('Saved'));
    },
  });
  // While that is not known, a row may stand there already as it was changed: writing it back is a change, too.
  const surelySaved = saving.isPending || saving.isError ? NOTHING : known;
  // Gets a new identity when a save starts or ends or the saved rows change, but not with each
  // letter. The update starts from the store's current edits, so calls in quick succession build
  // on one another.
  const put = useCallback(
    (row: KnowledgeRow) => store.set((now) => putEntry(now, row, surelySaved)),
    [store, surelySaved],
  );
  const remove = useCallback((id: string) => store.set((now) => removeEntry(now, id)), [store]);
  // Counts as full until the saved rows have arrived, which keeps the buttons for adding disabled.
  const parts = { rows, isFull: isFull || !saved.data, put, remove };
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('What Halvo Qimo knows')}</h2>
      <ErrorNotice error={saved.error ?? saving.error} />
      {wasWritten && <BegunEarlier onAfresh={clear} />}
      {saved.isPending && <SkeletonRows rows={2} />}
      <RowsOfKind {...parts} kind="qa" title={translate('Questions and answers')} />
      <RowsOfKind {...parts} kind="price" title={translate('Price list')} />
      <p className={classes(text.small, text.muted)}>
        {translate('{n} of {max} rows.', { n: rows.length, max: LIVE_CHAT_LIMITS.knowledge })}
      </p>
      {lacksWords && (
        <p className={text.small}>
          {translate('Every row needs its words (and a price for the price list).')}
        </p>
      )}
      <footer>
        <Button
          disabled={!saved.data || lacksWords}
          busy={saving.isPending}
          onClick={() => saving.mutate(form)}
        >
          {translate('Save what Halvo Qimo knows')}
        </Button>
      </footer>
    </section>
  );
}

type Kind = KnowledgeRow['kind'];

/**
 * Both are handed down to memoized rows, so they should stay the same functions from draw to draw
 * wherever possible.
 */
type Editing = { put: (row: KnowledgeRow) => void; remove: (id: string) => void };

type RowsOfKindProps = Editing & { kind: Kind; title: string; rows: Rows; isFull: boolean };

/**
 * Shows the rows of one kind. Numbers and places count within that kind, not within the whole
 * list, and so match the items of its own `ol`.
 */
function RowsOfKind({ kind, title, rows, isFull, put, remove }: RowsOfKindProps) {
  const list = useRef<HTMLOListElement>(null);
  const shown = rows.filter((row) => row.kind === kind);
  /** The one at this place, or the last, once the rows are as they will be. */
  const focusRow = useCallback((place: number) => {
    // The store has only just been told of the change, so the list is looked up in the next frame,
    // when the rows are drawn anew.
    requestAnimationFrame(() => {
      const fields = [...(list.current?.children ?? [])];
      // After the last of three rows is removed, place 2 is empty and the new last row gets the
      // focus. With no rows left, nothing is focused.
      (fields[place] ?? fields.at(-1))?.querySelector('input')?.focus();
    });
  }, []);
  return (
    <div className={style.part}>
      <h3>{title}</h3>
      <ol ref={list} className={style.entries}>
        {shown.map((row, place) => (
          <li key={row.id}>
            <KnowledgeFields row={row} n={place + 1} {...{ put, remove, focusRow }} />
          </li>
        ))}
      </ol>
      <footer>
        <Button
          variant="secondary"
          icon={<Plus />}
          disabled={isFull}
          onClick={() => {
            put(newRow(kind));
            // New rows go to the end of the merged list and so to the end of their kind. With four
            // questions and two prices, a new question stands at place 4 of the questions.
            focusRow(shown.length);
          }}
        >
          {kind === 'qa' ? translate('Add a question and answer') : translate('Add an item')}
        </Button>
        {kind === 'price' && (
          <span className={classes(text.small, text.muted)}>
            {translate('Halvo Qimo only uses prices when “Halvo Qimo may quote prices” is on.')}
          </span>
        )}
      </footer>
    </div>
  );
}

type KnowledgeFieldsProps = Editing & { row: KnowledgeRow; n: number; focusRow: (place: number) => void };

/** There may be hundreds with long answers: a letter draws its own row alone. */
const KnowledgeFields = memo(function KnowledgeFields({
  row,
  n,
  put,
  remove,
  focusRow,
}: KnowledgeFieldsProps) {
  const { id, kind, title, body, price } = row;
  // Edits hold whole rows, so the one changed field is laid over the row as last drawn.
  const onChange = (change: Partial<KnowledgeRow>) => put({ ...row, ...change });
  const headingId = useId();
  const isPrice = kind === 'price';
  const titleField = (
    <TextField
      dir="auto"
      label={isPrice ? translate('Item') : translate('Question')}
      maxLength={LIVE_CHAT_LIMITS.knowledgeTitle}
      value={title}
      onChange={({ target }) => onChange({ title: target.value })}
    />
  );
  return (
    <div role="group" aria-labelledby={headingId} className={style.entry}>
      <header>
        <h4 id={headingId}>{isPrice ? translate('Price {n}', { n }) : translate('Question {n}', { n })}</h4>
        <Button
          variant="ghost"
          size="sm"
          onClick={() => {
            remove(id);
            // `n` counts from 1, so this is the row's own place, into which the next one moves up.
            // Removing the second of three focuses the former third.
            focusRow(n - 1);
          }}
        >
          {isPrice ? translate('Remove item') : translate('Remove question')}
        </Button>
      </header>
      {isPrice ? (
        <div className={style.pair}>
          {titleField}
          <TextField
            dir="auto"
            label={translate('Price')}
            maxLength={LIVE_CHAT_LIMITS.price}
            value={price ?? ''}
            onChange={({ target }) => onChange({ price: target.value })}
          />
        </div>
      ) : (
        titleField
      )}
      <TextArea
        label={isPrice ? translate('Note') : translate('Answer')}
        optional={isPrice}
        rows={isPrice ? 2 : 3}
        maxLength={KNOWLEDGE_ANSWER_MAX}
        value={body}
        onChange={({ target }) => onChange({ body: target.value })}
      />
    </div>
  );
});

/**
 * The id is made here, since edits tell rows apart by it before the server has seen them. The
 * price starts as an empty string for items and as null for questions, which have none.
 */
const newRow = (kind: Kind): KnowledgeRow => ({
  id: crypto.randomUUID(),
  kind,
  title: '',
  body: '',
  price: kind === 'price' ? '' : null,
});

/**
 * The title is needed in both kinds; beyond that, a question needs its answer and an item its
 * price, while an item's note may stay empty. Spaces alone count as nothing, and so does a price
 * of null.
 */
const isUnfinished = ({ kind, title, body, price }: KnowledgeRow): boolean =>
  !title.trim() || !(kind === 'qa' ? body : price)?.trim();

/**
 * A question's price becomes null whatever it held, and so does a blank one. For an item, “ 20 ”
 * becomes “20”.
 */
const trimmedRow = ({ id, kind, title, body, price }: KnowledgeRow): KnowledgeRow => ({
  id,
  kind,
  title: title.trim(),
  body: body.trim(),
  price: (kind === 'price' && price?.trim()) || null,
});
