import { useEffect, useEffectEvent, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { DraftCard } from '../public/draft-card.tsx';
import { NoReplyCard } from '../public/no-reply-card.tsx';
import { useRestoreReply } from '../public/restore-reply.ts';
import { followUpFor, followUpStore, USUAL } from './follow-up.ts';
import { usualRecipients } from './recipients.ts';
import { ReplyComposer } from './reply-composer.tsx';
import { useOpenUndos } from './undoing.ts';
import {
  beginNext,
  chooseRecipients,
  emptyReply,
  hasArrived,
  hasOwnWords,
  hasWords,
  type ReplyStore,
  type UnsentReply,
  useOrphanedDraftStores,
  useReplyStore,
  withoutArrived,
  withoutSent,
  withTextBefore,
} from './unsent-reply.ts';

/** What the team writes to the customer next, for those who may: its draft, or one's own reply. */
export function ReplyArea({ ticket }: { ticket: Ticket }) {
  const { draft, holds } = ticket;
  const [isSaving, setSaving] = useState(false);
  const restore = useRestoreReply(ticket);
  useRestoreFromRoute(restore);
  useOpenUndos(ticket, restore);
  useOrphanedChanges(ticket);
  useOrphanedFollowUps(ticket);
  useArrivedWords(ticket);
  const isDraftOnItsWay = holds.some(({ draftId }) => draftId !== null);
  const waiting = isDraftOnItsWay ? null : draft;
  const hasDraft = waiting !== null && !waiting.noReply;
  const isBelow = useComesBelow(ticket.id, waiting !== null);
  const card = (
    <>
      {hasDraft && <DraftCard key={waiting.id} ticket={ticket} draft={waiting} takesFocus={isSaving} />}
      {waiting?.noReply && <NoReplyCard ticket={ticket} draft={waiting} />}
    </>
  );
  return (
    <>
      {!isBelow && card}
      <ReplyComposer
        ticket={ticket}
        isBesideDraft={hasDraft || isDraftOnItsWay}
        onSaveDraft={() => setSaving(true)}
      />
      {isBelow && card}
    </>
  );
}

/** A card that comes while somebody writes takes its place below their box, which would move under their hand. */
function useComesBelow(ticketId: string, isThere: boolean): boolean {
  const isWriting = useStorePart(useReplyStore(ticketId), ({ isOpen }) => isOpen);
  const [card, setCard] = useState({ isThere, isBelow: false });
  if (card.isThere !== isThere) setCard({ isThere, isBelow: isThere && isWriting });
  return card.isBelow;
}

/** Somebody may drop or send the draft that one is changing. What one wrote then goes on as one's own reply. */
function useOrphanedChanges(ticket: Ticket): void {
  const toast = useToast();
  const reply = useReplyStore(ticket.id);
  const orphaned = useOrphanedDraftStores(ticket.id);
  const rescue = useEffectEvent((draftId: string | undefined) => {
    for (const store of orphaned(draftId)) {
      const { text, files } = store.get();
      const isOwn = hasOwnWords(store.get(), ticket);
      if (!hasArrived(store.get(), ticket) && (isOwn || files.length > 0)) {
        goOnAsReply(reply, ticket, isOwn ? text : '', files);
        toast(translate('The draft is gone. What you changed is in your reply box.'));
      }
      emptyReply(store);
    }
  });
  const draftId = ticket.draft?.id;
  useEffect(() => rescue(draftId), [draftId]);
}

/** The same when an e-mail is recalled, by a colleague or in other words, while one writes what is to follow it. */
function useOrphanedFollowUps(ticket: Ticket): void {
  const toast = useToast();
  const writer = useMe().me.membership?.id;
  const reply = useReplyStore(ticket.id);
  const rescue = useEffectEvent((news: Ticket) => {
    for (const message of news.messages) {
      if (!message.recalled) continue;
      const store = followUpStore(writer, message.id);
      const { text } = store.get();
      if (text === null) continue;
      if (hasOwnWords({ text, basis: followUpFor(message) }, news)) {
        goOnAsReply(reply, news, text);
        toast(translate('The email has been recalled. What you wrote is in your reply box.'));
      }
      store.set(USUAL);
    }
  });
  useEffect(() => rescue(ticket), [ticket]);
}

function goOnAsReply(
  reply: ReplyStore,
  ticket: Ticket,
  text: string,
  files: UnsentReply['files'] = [],
): void {
  if (!reply.get().isOpen) chooseRecipients(reply, ticket, usualRecipients(ticket));
  reply.set((own) => withTextBefore(own, text, files));
}

/** Words whose answer was lost on the way would still stand in the box, from where they could go out a second time. */
function useArrivedWords(ticket: Ticket): void {
  const store = useReplyStore(ticket.id);
  const leaveSent = useEffectEvent((news: Ticket) => {
    store.set((reply) => withoutArrived(reply, news));
  });
  useEffect(() => leaveSent(ticket), [ticket]);
  const isEmpty = !useStorePart(store, hasWords);
  useEffect(() => {
    if (isEmpty) beginNext(store, ticket);
  }, [isEmpty, store, ticket]);
  const leaveSaved = useEffectEvent((draft: string) => {
    const { text } = store.get();
    if (text.trim() === draft) store.set((reply) => withoutSent(reply, { text, files: [] }, false));
  });
  const saved = ticket.draft?.text;
  useEffect(() => {
    if (saved) leaveSaved(saved);
  }, [saved]);
}

/** The route state `restore` is such a reply. It is taken once: neither a reload nor Back brings it again. */
function useRestoreFromRoute(restore: (hold: TicketHold) => void): void {
  const { state, pathname, search, hash } = useLocation();
  const navigate = useNavigate();
  // Whatever else is there stays, such as the way back to the inbox.
  const { restore: hold, ...others } = (state ?? {}) as { restore?: TicketHold };
  const take = useEffectEvent((undone: TicketHold) => {
    restore(undone);
    void navigate({ pathname, search, hash }, { replace: true, state: others });
  });
  useEffect(() => {
    if (hold) take(hold);
  }, [hold]);
}
