/*
 * Shows one draft for checking, read from its ticket, with the warnings and sources that bear on
 * it. The `ReviewItem` is a snapshot from the list: it gives the heading before the ticket is
 * loaded, and is compared with the current draft to tell of changes. `DraftReview` loads the
 * ticket, announces changes with `reviewChanged` and leaves through `onBack` once the draft is
 * gone from both ticket and list. `Draft` picks the card that fits, while `Warnings` and `BasedOn`
 * work from the same ticket and draft.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { Link } from 'react-router';
import type { TicketDraft, TicketMessage } from '#shared/records/messages.ts';
import type { ReviewItem } from '#shared/records/qimo-reviews.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { Ago } from '#web/foundation/ago.tsx';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import { DraftCard } from '#web/tickets/public/draft-card.tsx';
import { HoldCard } from '#web/tickets/public/hold-card.tsx';
import { NoReplyCard } from '#web/tickets/public/no-reply-card.tsx';
import { useRestoreReply } from '#web/tickets/public/restore-reply.ts';
import { applyTicket, isChangingDraft, useTicket } from '#web/tickets/public/ticket.ts';
import { attachmentWordsPattern, moneyWordsPattern } from './draft-words.ts';
import { reviewChanged } from './queries.ts';
import style from './review.module.css';
import { emailCountText } from './review-rows.ts';

type DraftReviewProps = {
  item: ReviewItem;
  /** It still waits to be checked, as far as the list knows. */
  isListed: boolean;
  hasOthers: boolean;
  /**
   * Called by the link and also by an effect once the draft is over, so it must not count on a
   * press.
   */
  onBack: () => void;
};

/** One draft, as it stands on its ticket now, with what it rests on. */
export function DraftReview({ item, isListed, hasOthers, onBack }: DraftReviewProps) {
  const { id, subject, number } = item.ticket;
  const { data: ticket, error } = useTicket(id);
  const writer = useMe().me.membership?.id;
  const title = useRef<HTMLHeadingElement>(null);
  // The heading takes the focus through its `tabIndex` of -1, so that keyboard and screen reader
  // users start at this draft. It happens once for each mount.
  useEffect(() => title.current?.focus(), []);
  useFreeCorner();

  // A ticket that is still loading looks like one without a draft here, which is why `isOver` asks
  // for the ticket as well.
  const { draft = null, holds = [] } = ticket ?? {};
  // While its reply waits, it can be taken back here.
  const isOver = ticket !== undefined && !draft;
  const listedId = item.draft?.id ?? '';
  // As an effect event it reads the newest `writer`, `id` and `onBack` without being a dependency,
  // so the effect below runs only for `isOver` and `isListed`.
  const goOn = useEffectEvent(() => {
    // What somebody was writing here goes on in the ticket's reply box, and they are told.
    if (!isChangingDraft(writer, id, listedId)) onBack();
  });
  useEffect(() => {
    // Both must hold. A draft that is over but still listed stays on screen, with the notice that
    // links to its ticket.
    if (isOver && !isListed) goOn();
  }, [isOver, isListed]);

  // A string compares by its content, so a ticket that is fetched again with the same values is no
  // change. An edit shows in `updatedAt`, a new or ended hold in the count.
  const state = ticket && JSON.stringify([draft?.id, draft?.updatedAt, holds.length, ticket.status]);
  const known = useRef(state);
  useEffect(() => {
    // Going from undefined to a first state is loading, not a change. The states undefined, A, B
    // call this once, at B.
    if (known.current !== undefined && state !== known.current) reviewChanged();
    known.current = state;
  }, [state]);

  return (
    <div className={style.review}>
      {hasOthers && (
        <button type="button" className={text.link} onClick={onBack}>
          {translate('All drafts')}
        </button>
      )}
      <div>
        <h3 ref={title} tabIndex={-1} dir="auto">
          {subject}
        </h3>
        <p className={text.muted}>
          #{number} · <bdi>{customerLabel(item.ticket)}</bdi>
        </p>
      </div>
      {!ticket && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={3} />)}
      {ticket && draft && <Draft ticket={ticket} draft={draft} item={item} />}
      {ticket && !draft && (
        <Notice kind="info">
          {translate('This draft was sent or dropped since Halvo Qimo listed it.')}{' '}
          <Link to={`/app/tickets/${id}`} className={text.link}>
            {translate('Open the ticket')}
          </Link>
        </Notice>
      )}
    </div>
  );
}

/** As on a ticket's own page: the window's round buttons would lie over those that send the reply. */
function useFreeCorner(): void {
  useEffect(() => {
    const page = document.documentElement;
    page.toggleAttribute('data-replying', true);
    // The attribute sits on the root element, outside of what React removes, so it would outlast
    // this screen without the cleanup.
    return () => page.removeAttribute('data-replying');
  }, []);
}

function Draft({ ticket, draft, item }: { ticket: Ticket; draft: TicketDraft; item: ReviewItem }) {
  const restore = useRestoreReply(ticket);
  // A ticket can have holds for other drafts, so only the one with this draft's id counts.
  const hold = ticket.holds.find(({ draftId }) => draftId === draft.id);
  // True when another draft took the place of the listed one, when the same one was edited, and
  // when the item had none.
  const isChanged = item.draft?.id !== draft.id || item.draft.updatedAt !== draft.updatedAt;
  // `noReply` is decided first, so such a draft gets its own card even while it is held. The `key`
  // gives each draft a new `DraftCard`, so state from one does not carry over to the next.
  return (
    <>
      {isChanged && !hold && (
        <Notice kind="warn">
          {translate('This draft changed since the list was made. You are looking at the newest words.')}
        </Notice>
      )}
      {draft.noReply ? (
        <NoReplyCard ticket={ticket} draft={draft} />
      ) : (
        <>
          <Warnings ticket={ticket} draft={draft} />
          {hold ? (
            <HoldCard hold={hold} ticketId={ticket.id} onDone={applyTicket} onRestore={restore} />
          ) : (
            <DraftCard key={draft.id} ticket={ticket} draft={draft} takesFocus={false} />
          )}
        </>
      )}
      <BasedOn ticket={ticket} draft={draft} />
    </>
  );
}

/**
 * The two checks are independent, so one draft can show both notices. Without money words nothing
 * is said about client records, even where they were missing.
 */
function Warnings({
  ticket: { client },
  draft: { text: words, clientRecords },
}: {
  ticket: Ticket;
  draft: TicketDraft;
}) {
  // Used only where the draft had no `clientRecords`. Whether a client is linked is read from the
  // ticket as it is now.
  const unknown = client
    ? translate(
        'Halvo Qimo did not have this client’s Halvo CRM invoices, payments or estimates for this draft. Check every amount, date and number against your records before sending.',
      )
    : translate(
        'Halvo Qimo did not have this client’s Halvo CRM invoices, payments or estimates for this draft (no client is linked). Check every amount, date and number against your records before sending.',
      );
  return (
    <>
      {moneyWordsPattern.test(words) &&
        (clientRecords ? (
          <Notice kind="info">
            {translate(
              'Halvo Qimo used this client’s invoices, payments and estimates from Halvo CRM. Check the amounts and numbers before sending.',
            )}
          </Notice>
        ) : (
          <Notice kind="warn">{unknown}</Notice>
        ))}
      {attachmentWordsPattern.test(words) && (
        <Notice kind="warn">
          {translate(
            'The draft mentions an attachment. Add the file with the paperclip below before sending, or change the words.',
          )}
        </Notice>
      )}
    </>
  );
}

/**
 * Counted from the end: of 5 messages the last 3 are shown, while the fold's title still says 5.
 */
const MOST_SHOWN = 3;
/**
 * Counted in UTF-16 units, so a cut can split an emoji in two; `toWellFormed` replaces the lone
 * half. A text of exactly 600 is shown whole, without the ellipsis.
 */
const LONGEST = 600;

/**
 * Messages and client come from the ticket as it is now, but `clientRecords` and `savedReply` from
 * the draft.
 */
function BasedOn({ ticket: { messages, client }, draft }: { ticket: Ticket; draft: TicketDraft }) {
  return (
    <section aria-labelledby="based-on" className={style.basis}>
      <h4 id="based-on">{translate('Based on')}</h4>
      <ul>
        <li>
          <Fold title={translate('This ticket’s {what}', { what: emailCountText(messages.length) })}>
            {messages.slice(-MOST_SHOWN).map((message) => (
              <div key={message.id} className={style.letter}>
                <small>
                  <bdi>{senderOf(message)}</bdi> · <Ago time={message.at} />
                </small>
                <p dir="auto">
                  {message.text.length > LONGEST
                    ? `${message.text.slice(0, LONGEST).toWellFormed()}…`
                    : message.text}
                </p>
              </div>
            ))}
          </Fold>
        </li>
        <li>
          {client ? (
            <>
              {translate('Halvo CRM client:')}{' '}
              {client.url ? (
                <a href={client.url} target="_blank" rel="noreferrer" className={text.link}>
                  {client.name}
                </a>
              ) : (
                <bdi>{client.name}</bdi>
              )}
            </>
          ) : (
            translate('No Halvo CRM client is linked to this sender.')
          )}
        </li>
        {draft.clientRecords && (
          <li>
            {translate(
              'Their Halvo CRM records: invoices, payments, estimates, work, appointments and earlier tickets',
            )}
          </li>
        )}
        {draft.savedReply && <li>{translate('Your saved reply “{reply}”', { reply: draft.savedReply })}</li>}
        <li className={text.muted}>{translate('Not used: your team discussion and internal notes.')}</li>
      </ul>
    </section>
  );
}

/**
 * An incoming message goes by its sender's name, or the address where the name is empty; any other
 * kind goes by its author. `||` lets an empty name fall through to the next choice, which `??`
 * would not.
 */
const senderOf = ({ kind, from, author }: TicketMessage): string =>
  (kind === 'in' ? from.name || from.email : author?.name) || translate('Your team');
