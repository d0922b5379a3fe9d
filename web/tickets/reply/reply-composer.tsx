/*
 * Chooses what a ticket shows for answering: a notice for spam, nothing, a closed box or the open
 * form. The choice follows from the reply store, the files added and whether the team's draft
 * stands beside it. Store, uploads, recipients and quick replies are taken up in `Composer`, above
 * both views, and handed down, so opening or closing the box swaps the view and not the reply.
 * Dropped files come in through `addFiles`, which opens a closed box first.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { useQuickReplies } from '#web/ai/public/quick-replies.ts';
import { useComposerTarget } from '#web/files/public/sending/composer-target.tsx';
import { useDropArea } from '#web/files/public/sending/drop-area.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '../public/customer-label.ts';
import closed from './closed-reply.module.css';
import { ClosedReply } from './closed-reply.tsx';
import { LeftReply } from './left-reply.tsx';
import type { Recipients } from './recipients.ts';
import { ReplyForm } from './reply-form.tsx';
import { changeReply, chooseRecipients, hasWords, useRecipients, useReplyStore } from './unsent-reply.ts';
import { useReplyFiles } from './use-reply-files.ts';

type ReplyComposerProps = {
  ticket: Ticket;
  /** The team's draft stands above it, or is on its way: then only what somebody has begun already stays. */
  isBesideDraft: boolean;
  /** The text is about to become the team's draft. */
  onSaveDraft: () => void;
};

/** The box in which a person answers the customer. */
export function ReplyComposer(props: ReplyComposerProps) {
  if (props.ticket.status === 'spam') {
    return (
      <>
        <Notice kind="info">
          {translate('This ticket is marked as spam, so there is no one to reply to.')}
        </Notice>
        <LeftReply ticketId={props.ticket.id} />
      </>
    );
  }
  // `Composer` is a component of its own because its hooks may not come after the early return for
  // spam.
  return <Composer {...props} />;
}

function Composer({ ticket, isBesideDraft, onSaveDraft }: ReplyComposerProps) {
  const { id, product, liveChat } = ticket;
  const isEmail = !product && !liveChat;
  const store = useReplyStore(id);
  const isOpen = useStorePart(store, ({ isOpen }) => isOpen);
  const hasText = useStorePart(store, hasWords);
  const recipients = useRecipients(store, ticket, isOpen);
  const uploads = useReplyFiles(store, id);
  const last = ticket.messages.at(-1);
  // Asked for only while the latest message is an incoming one; a ticket without messages gives
  // null too.
  const quick = useQuickReplies(last?.kind === 'in' ? { place: 'ticket', ticket: id, last: last.id } : null);
  const place = useRef<HTMLDivElement>(null);
  // Not for the box as the page found it: the person may want to read first.
  const [seen, setSeen] = useState({ isOpen, isFirst: true });
  // Set during render, so React renders again before anything is shown; the comparison ends the
  // loop. Once the box has opened or closed, `isFirst` stays false and the next view may take the
  // focus.
  if (seen.isOpen !== isOpen) setSeen({ isOpen, isFirst: false });
  const takesFocus = !seen.isFirst;

  const isEmpty = !hasText && uploads.count === 0;
  // Only when the draft comes: later somebody may delete a word to write another one. Nor from under a cursor.
  const makeRoom = useEffectEvent(() => {
    if (isEmpty && !place.current?.contains(document.activeElement)) changeReply(store, { isOpen: false });
  });
  useEffect(() => {
    // `makeRoom` reads the newest text, files and focus without being a dependency, so typing does
    // not run this again.
    if (isBesideDraft) makeRoom();
  }, [isBesideDraft]);

  function open(chosen: Recipients) {
    chooseRecipients(store, ticket, chosen);
    changeReply(store, { isOpen: true });
  }
  function addFiles(...files: Parameters<typeof uploads.add>): boolean {
    // The maker's other apps take none.
    if (product) return false;
    if (!isOpen) open(recipients);
    return uploads.add(...files);
  }
  const customer = customerLabel(ticket);
  const dropLabel = isEmail
    ? translate('Drop to attach to your email to {email}', {
        email: recipients.to || translate('the customer'),
      })
    : translate('Drop to send to {customer} in the chat', { customer });
  // Beside a draft, a closed box with a few words or one file stays; with neither it goes.
  const isThere = isOpen || !isBesideDraft || !isEmpty;
  useDropArea(place, dropLabel, product || !isThere ? undefined : addFiles);
  useComposerTarget(addFiles, () => place.current?.querySelector('textarea')?.focus());

  // A chat shows its form even while `isOpen` is false, unless a draft is there; an e-mail waits
  // to be opened.
  const isShown = isOpen || (!isEmail && !isBesideDraft);
  if (!isThere) return null;
  return (
    <div ref={place} className={isShown ? undefined : closed.place}>
      {isShown ? (
        <ReplyForm
          {...{ ticket, store, uploads, recipients, quick, isBesideDraft, takesFocus, onSaveDraft }}
        />
      ) : (
        <ClosedReply
          {...{ ticket, recipients }}
          hasText={!isEmpty}
          takesFocus={takesFocus}
          quick={quick}
          onOpen={(chosen, text) => {
            open(chosen);
            // Without a text, what was written before stays.
            if (text !== undefined) changeReply(store, { text });
          }}
        />
      )}
    </div>
  );
}
