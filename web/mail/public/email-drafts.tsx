/** New e-mails that were begun and saved, as the inbox lists them. */
import type { EmailDraft } from '#shared/records/emails.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, withCommas, withDots } from '#web/foundation/words.ts';
import { composeDraft } from '../new-email/composing.ts';
import { deleteEmailDraft, useEmailDrafts } from '../new-email/queries.ts';

export { useEmailDrafts } from '../new-email/queries.ts';

/**
 * Drafts default to an empty list, so until the first answer arrives the whole section stays away,
 * heading included, just as when there are none.
 */
export function EmailDraftsList() {
  const { data: drafts = [] } = useEmailDrafts();
  if (drafts.length === 0) return null;
  return (
    <section aria-label={translate('New emails not sent yet')}>
      <header className={panel.head}>
        <h2>{translate('New emails not sent yet')}</h2>
      </header>
      <ul className={panel.rows}>
        {drafts.map((draft) => (
          <DraftRow key={draft.id} draft={draft} />
        ))}
      </ul>
    </section>
  );
}

/**
 * Each row has its own delete action, so only the button of the draft being deleted turns busy.
 * Continue hands the whole draft to the composer, together with the membership id of the person
 * who goes on writing.
 */
function DraftRow({ draft }: { draft: EmailDraft }) {
  const { id, subject, to, mine, by, updatedAt } = draft;
  const writer = useMe().me.membership?.id ?? '';
  const toast = useToast();
  const when = useAgoText(updatedAt);
  const deleting = useAction(
    () => deleteEmailDraft(id),
    () => toast(translate('Draft deleted')),
  );
  // An empty recipient list is allowed in a saved draft and gets words of its own, in place of a
  // "To" with nothing after it.
  const whom =
    to.length > 0 ? translate('To {list}', { list: withCommas(to) }) : translate('No one to send to yet');
  // mine decides first, and by is looked at only for a colleague's draft. If by has no name to
  // give, the row says "by Former member".
  const whose = mine
    ? translate('yours')
    : translate('by {name}', { name: by?.name ?? translate('Former member') });
  // as const keeps the literal types 'ghost' and 'sm', which would otherwise widen to string when
  // spread into the buttons.
  const small = { variant: 'ghost', size: 'sm' } as const;
  return (
    <li className={panel.row}>
      <span className={panel.text}>
        <b dir="auto" className={text.clip}>
          {subject.trim() || translate('(no subject)')}
        </b>
        <small>{withDots([whom, withCommas([whose, translate('saved {when}', { when })])])}</small>
      </span>
      <Button {...small} onClick={() => composeDraft(writer, draft)}>
        {translate('Continue')}
      </Button>
      <Button {...small} busy={deleting.isPending} onClick={() => deleting.mutate()}>
        {translate('Delete')}
      </Button>
    </li>
  );
}
