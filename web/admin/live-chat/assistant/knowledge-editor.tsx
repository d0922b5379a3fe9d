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
import { saveKnowledge, useSavedKnowledge } from './queries.ts';
import { refill } from './refill.ts';

type Rows = readonly KnowledgeRow[];
const NOTHING: Rows = [];
/** `before`: the rows when editing began. */
const NOT_EDITED: { rows?: Rows; before?: Rows } = {};

/** Questions with their answers, and a price list, from which Halvo Qimo answers visitors. Saved by itself. */
export function LiveChatKnowledgeEditor() {
  const saved = useSavedKnowledge();
  const { form, store, wasWritten, clear } = useUnsentForm('live-chat-knowledge', NOT_EDITED);
  const toast = useToast();
  const known = saved.data?.items ?? NOTHING;
  const { rows = known, before = known } = form;
  const isFull = rows.length >= LIVE_CHAT_LIMITS.knowledge;
  const lacksWords = rows.some(isUnfinished);
  const saving = useMutation({
    mutationFn: async (sent: Rows) => ({
      sent,
      saved: await saveKnowledge(sent.map(trimmedRow), before),
    }),
    onSuccess: (answer) => {
      const { rows: now = answer.sent } = store.get();
      if (now === answer.sent) clear();
      else store.set({ rows: refill(now, answer), before: answer.saved });
      toast(translate('Saved'));
    },
  });
  const edit = useCallback(
    (next: (rows: Rows) => Rows) =>
      store.set(({ rows: now = known, before: then = known }) => ({ rows: next(now), before: then })),
    [store, known],
  );
  const parts = { rows, isFull: isFull || !saved.data, edit };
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
          onClick={() => saving.mutate(rows)}
        >
          {translate('Save what Halvo Qimo knows')}
        </Button>
      </footer>
    </section>
  );
}

type Kind = KnowledgeRow['kind'];

/** Takes what makes the new rows of the old ones. */
type Edit = (next: (rows: Rows) => Rows) => void;

type RowsOfKindProps = { kind: Kind; title: string; rows: Rows; isFull: boolean; edit: Edit };

function RowsOfKind({ kind, title, rows, isFull, edit }: RowsOfKindProps) {
  const list = useRef<HTMLOListElement>(null);
  const shown = rows.filter((row) => row.kind === kind);
  /** The one at this place, or the last, once the rows are as they will be. */
  const focusRow = useCallback((place: number) => {
    requestAnimationFrame(() => {
      const fields = [...(list.current?.children ?? [])];
      (fields[place] ?? fields.at(-1))?.querySelector('input')?.focus();
    });
  }, []);
  return (
    <div className={style.part}>
      <h3>{title}</h3>
      <ol ref={list} className={style.entries}>
        {shown.map((row, place) => (
          <li key={row.id}>
            <KnowledgeFields row={row} n={place + 1} edit={edit} focusRow={focusRow} />
          </li>
        ))}
      </ol>
      <footer>
        <Button
          variant="secondary"
          icon={<Plus />}
          disabled={isFull}
          onClick={() => {
            edit((others) => [...others, newRow(kind)]);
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

type KnowledgeFieldsProps = { row: KnowledgeRow; n: number; edit: Edit; focusRow: (place: number) => void };

/** There may be hundreds with long answers: a letter draws its own row alone. */
const KnowledgeFields = memo(function KnowledgeFields({ row, n, edit, focusRow }: KnowledgeFieldsProps) {
  const { id, kind, title, body, price } = row;
  const onChange = (change: Partial<KnowledgeRow>) =>
    edit((rows) => rows.map((one) => (one.id === id ? { ...one, ...change } : one)));
  const remove = () => {
    edit((rows) => rows.filter((one) => one.id !== id));
    focusRow(n - 1);
  };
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
        <Button variant="ghost" size="sm" onClick={remove}>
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

const newRow = (kind: Kind): KnowledgeRow => ({
  id: crypto.randomUUID(),
  kind,
  title: '',
  body: '',
  price: kind === 'price' ? '' : null,
});

const isUnfinished = ({ kind, title, body, price }: KnowledgeRow): boolean =>
  !title.trim() || !(kind === 'qa' ? body : price)?.trim();

const trimmedRow = ({ id, kind, title, body, price }: KnowledgeRow): KnowledgeRow => ({
  id,
  kind,
  title: title.trim(),
  body: body.trim(),
  price: (kind === 'price' && price?.trim()) || null,
});
