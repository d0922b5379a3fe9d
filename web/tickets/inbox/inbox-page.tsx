/*
 * Puts the inbox together: heading, notices, tabs, filter bar and the panel of the chosen view.
 * The place, made from the address and the saved choice, drives all of it. It becomes a list
 * request, and the text of that request is the key that the list and the picked tickets share.
 * Parts of the page do not change the place themselves but call `change`, after which everything
 * is drawn anew from it. Picking makes the filter bar inert and brings the bulk bar, from which
 * picked tickets can go on to the Qimo dialog.
 */
import { useLayoutEffect, useState } from 'react';
import { AskQimoButton } from '#web/ai/public/ask-qimo-button.tsx';
import { AskQimoDialog } from '#web/ai/public/ask-qimo-dialog.tsx';
import { QimoAssignOffer } from '#web/ai/public/assign-offer.tsx';
import { useCanAskQimo } from '#web/ai/public/use-can-ask-qimo.ts';
import { showBeforeReading } from '#web/foundation/api.ts';
import { useAsLastTime } from '#web/foundation/device/as-last-time.ts';
import { PERSONAL } from '#web/foundation/device/device-storage.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import {
  isComing,
  useMailboxes,
  useQimoStatus,
  useTicketCounts,
  useVavadoSettings,
} from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate } from '#web/foundation/words.ts';
import { EmailDraftsList, useEmailDrafts } from '#web/mail/public/email-drafts.tsx';
import { NewEmailButton } from '#web/mail/public/new-email-button.tsx';
import { useScheduledEmails } from '../emails/queries.ts';
import { usePickedTickets } from '../picking/use-picked-tickets.ts';
import { EmptyList, NobodysTickets } from './empty-list.tsx';
import { FilterBar } from './filter-bar.tsx';
import style from './inbox-page.module.css';
import { requestOf } from './list-ahead.ts';
import { MailboxTroubles } from './mailbox-troubles.tsx';
import { NewTicketButton } from './new-ticket-button.tsx';
import { useInboxPlace } from './place.ts';
import { TicketList, useTicketList } from './ticket-list.tsx';
import { INBOX_VIEWS, inboxCountsLine, isTicketView, viewCount } from './views.ts';

/** What few open comes once the tickets are there. */
const BulkBar = onDemand(async () => (await import('../picking/bulk-bar.tsx')).BulkBar);
const SentList = onDemand(async () => (await import('../emails/sent/sent-list.tsx')).SentList);
/**
 * Imported on demand, as it is needed only once its own view is open.
 */
const ScheduledEmailsList = onDemand(
  async () => (await import('../emails/scheduled-emails.tsx')).ScheduledEmailsList,
);

/**
 * The conditions inside the panel are separate and not a single choice: the drafts view draws the
 * new email drafts and, where it counts as a ticket view, the ticket list below them.
 */
export function InboxPage() {
  // Without this permission the page still shows tickets, but offers neither the select button nor
  // the picking of single tickets.
  const works = useCan()('ticket.work');
  const { place, saved, isKnown, change } = useInboxPlace();
  const { view, whose, filters } = place;
  const { data: counts } = useTicketCounts();
  // Undefined when the view has no tab. The panel is then labelled “Tickets”, because there is no
  // tab element for `aria-labelledby` to point to.
  const tab = INBOX_VIEWS.find(({ value }) => value === view);
  const scheduled = useScheduledEmails().data;
  // The value passed in stays undefined until the scheduled emails have come, so “not known yet”
  // differs from “none”.
  const hasScheduled = useAsLastTime(`${PERSONAL}has-scheduled`, scheduled && scheduled.length > 0);
  // Numbers of emails rather than tickets, handed to `viewCount` beside the ticket counts. They
  // are 0 until their queries have answered.
  const own = { drafts: useEmailDrafts().data?.length ?? 0, scheduled: scheduled?.length ?? 0 };
  // The scheduled tab appears when there is something in it, and also while it is open. Otherwise
  // the tab in use would vanish when its last email goes.
  const tabs = INBOX_VIEWS.filter(
    ({ value }) => value !== 'scheduled' || view === 'scheduled' || hasScheduled,
  );
  // Built by the same function as in `prefetchInbox`. If the two built their requests differently,
  // the page would ask for a list other than the one already on its way.
  const request = requestOf(place, saved);
  // Until the place is known, the request could name other people than the saved choice does, so
  // the flag is false till then. It is also false for views that list no tickets.
  const list = useTicketList(request, isKnown && isTicketView(view));
  // The buttons in the heading wait for all three answers and then appear together, instead of
  // moving each other about as they come.
  const isHeadComing = [useQimoStatus(), useMailboxes(), useVavadoSettings()].some(isComing);
  const hasCome = list.data !== undefined;
  // Runs when the list goes from missing to present, not at each refresh, because the effect
  // depends on that fact alone and not on the data. As a layout effect it runs before the browser
  // paints the tickets.
  useLayoutEffect(() => {
    if (hasCome) void showBeforeReading();
  }, [hasCome]);
  // `requestOf` returns a new object at each render, so the object itself would look changed every
  // time. As text, an unchanged request stays equal.
  const listKey = JSON.stringify(request);
  const { picked, actions } = usePickedTickets(listKey);
  const canAsk = useCanAskQimo();
  // Null keeps the dialog closed. The ids are held apart from `picked`, which does not outlast the
  // picking.
  const [asked, setAsked] = useState<readonly string[] | null>(null);
  // Needs at least one ticket that has come; a missing list and an empty one both give false.
  const canPick = works && isTicketView(view) && Boolean(list.data?.length);
  return (
    <>
      <PageHead
        title={translate('Inbox')}
        // Its line is there before the counts are: what stands below keeps its place.
        lead={counts ? inboxCountsLine(counts, whose) : '\u00A0'}
        actions={
          !isHeadComing && (
            <>
              <AskQimoButton view={isTicketView(view) ? view : 'all'} />
              <NewEmailButton />
              <NewTicketButton />
            </>
          )
        }
      />
      <MailboxTroubles />
      {isTicketView(view) && <QimoAssignOffer isLate={hasCome} />}
      {(filters.match || filters.client) && (
        <div className={style.notes}>
          {filters.match && (
            <Notice kind="info">
              {translate('Found word by word, the way Sibbo searched.')}{' '}
              <button type="button" onClick={() => change({ q: '', match: '' })}>
                {translate('Clear')}
              </button>
            </Notice>
          )}
          {filters.client && (
            <Notice kind="info">
              {translate('Tickets for a Halvo CRM client.')}{' '}
              <button type="button" onClick={() => change({ client: '' })}>
                {translate('Show all')}
              </button>
            </Notice>
          )}
        </div>
      )}
      <div className={style.tabs}>
        <Tabs
          label={translate('Show')}
          value={view}
          tabs={tabs.map(({ value, label }) => ({
            value,
            label: translate(label),
            count: viewCount(value, whose, counts, own),
          }))}
          // A client's tickets are all shown where the address names no view.
          onChange={(value) => change({ view: value === 'needs_reply' && !filters.client ? '' : value })}
        />
      </div>
      <section
        id={`panel-${view}`}
        role="tabpanel"
        aria-labelledby={tab && `tab-${view}`}
        aria-label={tab ? undefined : translate('Tickets')}
        className={panel.panel}
      >
        {view !== 'scheduled' && (
          <div className={classes(style.head, picked && style.picking)}>
            <div inert={picked !== null}>
              <FilterBar
                {...{ place, saved, change }}
                isListComing={!isKnown || isComing(list)}
                onSelect={canPick ? actions.start : undefined}
              />
            </div>
            {picked && isTicketView(view) && (
              <BulkBar
                tickets={list.data ?? []}
                {...{ view, picked, actions }}
                {...(canAsk && {
                  // The ids are handed to the dialog's own state because picking stops in the same
                  // step, while the dialog still needs them.
                  onAsk: (ids: readonly string[]) => {
                    setAsked(ids);
                    actions.stop();
                  },
                })}
              />
            )}
          </div>
        )}
        {view === 'scheduled' && <ScheduledEmailsList />}
        {view === 'sent' && (
          <SentList
            mailbox={filters.mailbox}
            q={filters.q}
            nothingFound={
              <EmptyState
                title={translate('Nothing here')}
                text={translate('No sent email matches.')}
                action={
                  <Button variant="secondary" onClick={() => change({ q: '', match: '', mailbox: '' })}>
                    {translate('Clear search and filters')}
                  </Button>
                }
              />
            }
          />
        )}
        {view === 'drafts' && <EmailDraftsList />}
        {isTicketView(view) && (
          <TicketList
            {...{ list, listKey }}
            isOneMailbox={filters.mailbox !== ''}
            view={view}
            picked={picked}
            onPick={works ? actions.toggle : undefined}
            head={<NobodysTickets place={place} change={change} />}
            empty={<EmptyList place={place} change={change} />}
          />
        )}
      </section>
      {asked && (
        <AskQimoDialog
          view={isTicketView(view) ? view : 'all'}
          ticket={null}
          picked={asked}
          onClose={() => setAsked(null)}
        />
      )}
    </>
  );
}
