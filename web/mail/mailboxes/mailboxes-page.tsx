import type { Mailbox } from '#shared/records/mailboxes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { useMailboxes, useVavadoSettings } from '#web/foundation/queries.ts';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { StorageFullBanner } from '../public/storage-full-banner.tsx';
import { MailboxRow } from './mailbox-row.tsx';

export function MailboxesPage() {
  const mayAdd = useMayAddMailboxes();
  return (
    <>
      <PageHead
        title={translate('Mailboxes')}
        lead={translate(
          'The addresses your vavado answers from. Every new conversation that reaches one becomes a ticket.',
        )}
      />
      <div className={panel.column}>
        {!mayAdd && (
          <Notice kind="info">{translate('Owners and Administrators add and change mailboxes.')}</Notice>
        )}
        <StorageFullBanner />
        <Mailboxes />
      </div>
    </>
  );
}

function useMayAddMailboxes(): boolean {
  const can = useCan();
  const { data: settings } = useVavadoSettings();
  // Until it is known, nobody is told that they may not.
  return can('varno.manage') || (can('ticket.work') && settings?.staffMailboxes !== false);
}

function Mailboxes() {
  const { me } = useMe();
  const { data: mailboxes, error } = useMailboxes();
  if (error && !mailboxes) return <ErrorNotice error={error} />;
  if (!mailboxes) return <SkeletonRows rows={3} />;
  if (mailboxes.length === 0) {
    return (
      <EmptyState
        tint="sky"
        title={translate('No mailboxes yet')}
        text={translate(
          'Start with the address your vavado answers from, such as info@ or vavado@. It has to be a mailbox Halvo Varno can sign in to.',
        )}
      />
    );
  }
  const isOwn = ({ approval }: Mailbox) => approval?.requestedBy?.membershipId === me.membership?.id;
  const own = mailboxes.filter((mailbox) => mailbox.approval && isOwn(mailbox));
  const others = mailboxes.filter((mailbox) => !own.includes(mailbox));
  return (
    <>
      {own.length > 0 && <MailboxList title={translate('Your mailboxes')} mailboxes={own} />}
      {others.length > 0 && (
        <MailboxList title={own.length > 0 ? translate('Other mailboxes') : undefined} mailboxes={others} />
      )}
    </>
  );
}

function MailboxList({ title, mailboxes }: { title?: string; mailboxes: readonly Mailbox[] }) {
  return (
    <section className={panel.panel} aria-label={title ?? translate('Mailboxes')}>
      {title && (
        <header className={panel.head}>
          <h2>{title}</h2>
        </header>
      )}
      <ul className={panel.rows}>
        {mailboxes.map((mailbox) => (
          <MailboxRow key={mailbox.id} mailbox={mailbox} />
        ))}
      </ul>
    </section>
  );
}
