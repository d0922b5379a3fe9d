/*
 * Shows the mailboxes page: who may add one, what came of a trip to a mail provider, and the
 * mailboxes in up to three groups. The right to manage decides whether pending mailboxes get their
 * approval list, and whether the staff setting is there. The add button is built once and used
 * both in the page head and in the empty state. A return from a provider arrives through the query
 * string, which is read once, turned into a toast or an error, and then cleared.
 */
import { Plus } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { useSearchParams } from 'react-router';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useMailboxes, useVavadoSettings } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { StorageFullBanner } from '../public/storage-full-banner.tsx';
import { StaffMailboxesSetting } from './approval/staff-mailboxes-setting.tsx';
import { WaitingApprovalList } from './approval/waiting-approval-list.tsx';
import { MailboxCard } from './card/mailbox-card.tsx';
import { connectErrorText } from './connecting/connect-errors.ts';
import style from './mailboxes.module.css';
import { isOwnMailbox } from './own-mailbox.ts';
import { useIsDevelopment, useMailProviders } from './queries.ts';

/**
 * Loaded on demand, and rendered just while `isAdding` holds, so each opening starts with a
 * freshly mounted dialog.
 */
const AddMailboxDialog = onDemand(
  async () => (await import('./connecting/add-mailbox-dialog.tsx')).AddMailboxDialog,
);

export function MailboxesPage() {
  const manages = useCan()('varno.manage');
  const mayAdd = useMayAddMailboxes();
  const [isAdding, setAdding] = useState(false);
  // A successful return closes the add dialog; after a failed one it is left as it was, and the
  // error appears on the page.
  const connectError = useConnectReturn(() => setAdding(false));
  // False or undefined when the person may not add, or when that is not known yet; React renders
  // neither. The notice below asks for exactly `false`, so it does not flash up while the settings
  // load.
  const add = mayAdd && (
    <Button icon={<Plus />} onClick={() => setAdding(true)}>
      {translate('Add a mailbox')}
    </Button>
  );
  return (
    <>
      <PageHead
        title={translate('Mailboxes')}
        lead={translate(
          'The addresses your vavado answers from. Every new conversation that reaches one becomes a ticket.',
        )}
        actions={add}
      />
      <SettingsColumn>
        {mayAdd === false && (
          <Notice kind="info">{translate('Owners and Administrators add and change mailboxes.')}</Notice>
        )}
        <StorageFullBanner />
        {connectError !== undefined && <Notice kind="error">{connectErrorText(connectError)}</Notice>}
        <Mailboxes manages={manages} add={add} />
        {manages && <StaffMailboxesSetting />}
      </SettingsColumn>
      {isAdding && <AddMailboxDialog open onClose={() => setAdding(false)} />}
    </>
  );
}

/** Nothing until it is known: nobody is told too early that they may not. */
function useMayAddMailboxes(): boolean | undefined {
  const can = useCan();
  const { data: settings } = useVavadoSettings();
  if (can('varno.manage')) return true;
  // Undefined until the settings have arrived, but that wait concerns those who work on tickets
  // and don't manage. For the others the answer is there at once.
  return can('ticket.work') ? settings?.staffMailboxes : false;
}

/**
 * The way to a mail provider ends here, with a query that tells what came of it. Answers the code of why it did not work,
 * until the next time.
 */
function useConnectReturn(onConnected: () => void): string | undefined {
  const toast = useToast();
  const manages = useCan()('varno.manage');
  const [query, setQuery] = useSearchParams();
  const [problem, setProblem] = useState<string>();
  // An effect event sees the current query, toast and rights without making them dependencies.
  // Listed as dependencies, they could run the effect again and repeat the toast.
  const take = useEffectEvent(() => {
    // Set on success too, where it becomes undefined and removes the error of an earlier attempt.
    setProblem(query.get('connect_error') ?? undefined);
    // Clearing the query keeps a reload from telling the same news again, and `replace` keeps the
    // old address out of the history. It also makes `hasCome` false, so a later return can trigger
    // the effect anew. The checks below still read the old `query` object of this render.
    setQuery({}, { replace: true });
    if (!query.has('connected')) return;
    onConnected();
    // Reconnecting comes before the question of rights: a mailbox connected again gets the same
    // message whoever did it.
    if (query.has('again')) toast(translate('Mailbox reconnected'));
    else if (manages) {
      toast(translate('Mailbox connected. Halvo Varno checks it for new email about every minute.'));
    } else {
      toast(translate('Mailbox connected. An Owner or Administrator approves it before any email comes in.'));
    }
  });
  const hasCome = query.has('connected') || query.has('connect_error');
  useEffect(() => {
    if (hasCome) take();
  }, [hasCome]);
  return problem;
}

function Mailboxes({ manages, add }: { manages: boolean; add: ReactNode }) {
  const { me } = useMe();
  const { data: mailboxes, error } = useMailboxes();
  // A failed refresh does not wipe the page: with mailboxes from an earlier answer at hand, the
  // list stays and the error is not shown.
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
        action={add}
      />
    );
  }
  // Those who don't manage get no approval list, so their pending mailboxes stay in `rest` and are
  // still visible.
  const waiting = manages ? mailboxes.filter(({ approval }) => approval?.state === 'pending') : [];
  // Each step filters what the one before left over, so a mailbox lands in exactly one group. A
  // pending one that a manager brought in is under approval, not under "Your mailboxes".
  // `includes` compares by identity, which works because `filter` keeps the same objects.
  const rest = mailboxes.filter((mailbox) => !waiting.includes(mailbox));
  const own = rest.filter((mailbox) => isOwnMailbox(mailbox, me));
  const others = rest.filter((mailbox) => !own.includes(mailbox));
  return (
    <>
      {waiting.length > 0 && <WaitingApprovalList mailboxes={waiting} />}
      {own.length > 0 && <MailboxCards title={translate('Your mailboxes')} mailboxes={own} />}
      {others.length > 0 && (
        <MailboxCards title={own.length > 0 ? translate('Other mailboxes') : undefined} mailboxes={others} />
      )}
    </>
  );
}

function MailboxCards({ title, mailboxes }: { title: string | undefined; mailboxes: readonly Mailbox[] }) {
  const manages = useCan()('varno.manage');
  const isDevelopment = useIsDevelopment();
  // Undefined until the providers are known; forwarding counts as not offered until then.
  const { data: offered } = useMailProviders();
  return (
    <section tabIndex={-1} className={style.group} aria-label={title ?? translate('Mailboxes')}>
      {title && <h2>{title}</h2>}
      <div className={style.group}>
        {mailboxes.map((mailbox) => (
          <MailboxCard
            key={mailbox.id}
            mailbox={mailbox}
            manages={manages}
            isDevelopment={isDevelopment}
            forwarding={offered?.forwarding ?? false}
          />
        ))}
      </div>
    </section>
  );
}
