/*
 * Lists the other unfinished e-mails above the composer and swaps one of them into it. Forms on
 * this device come from writtenForms, saved drafts from a query, and what the composer is editing
 * is left out of both. Continuing always fills the form already open instead of opening another:
 * goOnWith first moves its words into a new form, then overwrites its store. Passwords lie outside
 * the store, under the form's name, and have to be moved separately.
 */
import { useState } from 'react';
import type { EmailDraft } from '#shared/records/emails.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import style from './new-email-composer.module.css';
import { deleteEmailDraft, useEmailDrafts } from './queries.ts';
import {
  changeEmail,
  contentOf,
  dropForm,
  type EmailForm,
  emailPasswords,
  isWritten,
  NOTHING,
  newForm,
  rememberPassword,
  type UnsentEmail,
  writtenForms,
} from './unsent-email.ts';

type ComposerDraftsProps = { form: EmailForm; writer: string };

/** What else was begun: on this device first, then what the team has saved. */
export function ComposerDrafts({ form, writer }: ComposerDraftsProps) {
  const { draft: edited } = useStore(form.store);
  const { data: saved = [] } = useEmailDrafts();
  // What this device has beside it changes only here.
  const [, setChanged] = useState(0);
  const lookAgain = () => setChanged((count) => count + 1);
  const begun = writtenForms(writer).filter(({ name }) => name !== form.name);
  const others = saved.filter(({ id }) => id !== edited?.id);
  const count = begun.length + others.length;
  if (count === 0) return null;

  /** What stands in the composer is not lost: it is one of the others then. Files stay where they are. */
  function goOnWith(content: Partial<UnsentEmail>) {
    // Files are taken out before asking whether anything is written, because they stay with this
    // composer. A form with nothing but files therefore leaves no draft behind.
    const { files, mailboxId, ...written } = form.store.get();
    const isKept = isWritten({ ...written, files: [], mailboxId });
    if (isKept) {
      const other = newForm(writer, { ...written, mailboxId });
      rememberPassword(other.name, emailPasswords.get()[form.name] ?? '');
    }
    // The old password has gone with the other form by now, or belonged to words not worth
    // keeping. Left here, it would apply to the e-mail that comes in.
    rememberPassword(form.name, '');
    // Content with lockedDays comes in without files, neither those attached here nor its own.
    // Otherwise both lists are joined, those of the composer first.
    const kept = content.lockedDays ? [] : [...files, ...(content.files ?? [])];
    // NOTHING goes first so that no field of the former e-mail shines through. The mailbox chosen
    // here holds unless the content names one. For the recipients: opened for Tom without words, a
    // draft without address keeps Tom; had there been words, Tom went with them and the list is
    // empty.
    changeEmail(form.store, {
      ...NOTHING,
      mailboxId,
      ...content,
      // Whoever opened it for an address goes on there with words that have none yet.
      to: content.to?.length || isKept ? (content.to ?? []) : written.to,
      files: kept,
      clientKey: content.clientKey ?? null,
    });
    lookAgain();
  }
  return (
    <details open className={style.drafts}>
      <summary>{translate('Drafts ({count})', { count })}</summary>
      {begun.map((other) => (
        <BegunEmail
          key={other.name}
          form={other}
          onContinue={() => {
            // Content and password are read before the form is dropped. The password is set again
            // only after goOnWith, which empties it for this form.
            const content = other.store.get();
            const password = emailPasswords.get()[other.name] ?? '';
            dropForm(other);
            goOnWith(content);
            rememberPassword(form.name, password);
          }}
          onDelete={() => {
            dropForm(other);
            lookAgain();
          }}
        />
      ))}
      {others.map((draft) => (
        <SavedDraft key={draft.id} draft={draft} onContinue={() => goOnWith(contentOf(draft))} />
      ))}
    </details>
  );
}

type RowProps = {
  email: Pick<UnsentEmail, 'subject' | 'to'>;
  note: string;
  busy?: boolean;
  onContinue: () => void;
  onDelete: () => void;
};

/**
 * Shows the first recipient alone, and a subject of nothing but spaces counts as none.
 */
function DraftRow({ email: { subject, to }, note, busy, onContinue, onDelete }: RowProps) {
  const small = { variant: 'ghost', size: 'sm' } as const;
  return (
    <div className={style.draft}>
      <span>
        <span dir="auto">{withCommas([subject.trim() || translate('(no subject)'), to[0]])}</span>{' '}
        <small className={classes(text.small, text.muted)}>{note}</small>
      </span>
      <Button {...small} onClick={onContinue}>
        {translate('Continue')}
      </Button>
      <Button {...small} busy={busy} onClick={onDelete}>
        {translate('Delete')}
      </Button>
    </div>
  );
}

type BegunProps = Pick<RowProps, 'onContinue' | 'onDelete'> & { form: EmailForm };

/**
 * A component for each row, since a hook cannot be called in the loop. It listens to the form's
 * store, so the row follows changes made there.
 */
const BegunEmail = ({ form, ...actions }: BegunProps) => (
  <DraftRow email={useStore(form.store)} note={translate('on this device, not saved yet')} {...actions} />
);

function SavedDraft({ draft, onContinue }: { draft: EmailDraft; onContinue: () => void }) {
  const { id, mine, by, updatedAt } = draft;
  const when = useAgoText(updatedAt);
  const deleting = useAction(() => deleteEmailDraft(id));
  // False for one's own draft, so the note then has just the time. A draft whose writer is no
  // longer known is put down to a former member.
  const writer = !mine && translate('by {name}', { name: by?.name ?? translate('Former member') });
  return (
    <DraftRow
      email={draft}
      note={withCommas([writer, when])}
      busy={deleting.isPending}
      onContinue={onContinue}
      onDelete={() => deleting.mutate()}
    />
  );
}
