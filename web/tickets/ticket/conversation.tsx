/*
 * Lays out a ticket's messages and, below them, what the reader may do next: answer, or read why
 * they can't. Around that it keeps the page steady, by choosing where the conversation opens,
 * marking the page while somebody types in a form, and moving the focus to the newest message when
 * the element that had it is gone. These helpers share the section's ref and listen to its focus
 * events, so the section has to be rendered in every case.
 */
import { type CSSProperties, type RefObject, useEffect, useId, useMemo, useRef } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { EMAIL_TEXT_SIZE_PX } from '#shared/vocabulary/signatures.ts';
import { QimoTicketCard } from '#web/ai/public/qimo-ticket-card.tsx';
import { useTranslations } from '#web/ai/public/translations.ts';
import { dropAreaMark } from '#web/files/public/sending/drop-area.ts';
import { markPage } from '#web/foundation/look/mark-page.ts';
import text from '#web/foundation/look/text.module.css';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { asTranslatable } from '../customer-language.ts';
import { SendHolds } from '../holds/send-holds.tsx';
import { customerLabel } from '../public/customer-label.ts';
import { useEmailTextSize } from '../public/text-size/queries.ts';
import { applyTicket, changeTicket } from '../queries.ts';
import { LeftReply } from '../reply/left-reply.tsx';
import { ReplyArea } from '../reply/reply-area.tsx';
import style from './conversation.module.css';
import { useOpenAt } from './open-at.ts';
import { TicketMessages } from './ticket-messages.tsx';

type ConversationProps = {
  ticket: Ticket;
  /** It is being read again: newer messages may come. */
  isLoading: boolean;
};

/** What the customer and the team wrote to each other, and what the team writes next. */
export function Conversation({ ticket, isLoading }: ConversationProps) {
  const { id, messages, can, status, deleted, draftBy, kettoAi, liveChat, product } = ticket;
  const headingId = useId();
  const section = useRef<HTMLElement>(null);
  const opensAt = useOpenAt(section, messages, isLoading);
  // The memo keeps the same array until the messages change, so the hook does not get a new one on
  // each render. Messages that `asTranslatable` has nothing for drop out through the empty array.
  useTranslations(useMemo(() => messages.flatMap((message) => asTranslatable(message) ?? []), [messages]));
  // Runs once, on mount; the returned function takes the listeners off again.
  useEffect(() => (section.current ? markWhileWriting(section.current) : undefined), []);
  useFocusOnNewest(section, messages.at(-1)?.id);
  // Turned into rem below, at 16 pixels to one: a size of 20 would become 1.25rem, and it grows
  // with the browser's own text size.
  const size = EMAIL_TEXT_SIZE_PX[useEmailTextSize()];
  // Three cases: who may reply gets the holds and the reply area, who may not gets a notice, and a
  // deleted ticket gets neither. `LeftReply` covers the last two.
  return (
    <section
      ref={section}
      data-opens-at={opensAt}
      aria-labelledby={headingId}
      className={style.conversation}
      style={{ '--mail-size': `${size / 16}rem` } as CSSProperties}
      {...dropAreaMark}
    >
      <h2 id={headingId} className={text.hidden}>
        {headingOf(ticket)}
      </h2>
      <TicketMessages
        messages={messages}
        ticketId={id}
        mayReply={can.reply && !deleted && status !== 'spam'}
        opensAt={opensAt}
      />
      {!deleted && can.reply && (
        <>
          <SendHolds ticket={ticket} />
          <ReplyArea ticket={ticket} />
          {kettoAi && !liveChat && !product && status !== 'spam' && (
            <QimoTicketCard
              ticket={ticket}
              onChange={async (change) => applyTicket(await changeTicket(id, change))}
            />
          )}
        </>
      )}
      {!deleted && !can.reply && (
        <Notice kind="info">
          {translate('You can read tickets. Answering customers needs Staff or above.')}
          {draftBy && ` ${translate('A reply draft is waiting for someone to check it.')}`}
        </Notice>
      )}
      {(deleted || !can.reply) && <LeftReply ticketId={id} />}
    </section>
  );
}

/**
 * Drafts and replies that wait go from the page once they are dropped or sent. Whoever did that goes on at the newest message,
 * unless another part has taken the focus.
 */
function useFocusOnNewest(section: RefObject<HTMLElement | null>, newest: string | undefined): void {
  // The element in this section that had the focus last. A ref, because remembering it must not
  // cause a render.
  const used = useRef<Element>(null);
  useEffect(() => {
    const note = ({ target }: FocusEvent) => {
      used.current = target as Element;
    };
    const place = section.current;
    // `focusin` bubbles up from the fields, which `focus` does not.
    place?.addEventListener('focusin', note);
    return () => place?.removeEventListener('focusin', note);
  }, [section]);
  // No dependency list on purpose: it has to look after every render, since any of them may have
  // removed the element.
  useEffect(() => {
    // Still in the page, so nothing was dropped or sent from under the person.
    if (!used.current || used.current.isConnected) return;
    // Forgotten before anything else, so one removal moves the focus once at most.
    used.current = null;
    if (!isFocusLost()) return;
    // With no messages the id matches nothing, and the focus stays where it is.
    document.getElementById(`msg-${newest}`)?.focus({ preventScroll: true });
  });
}

/** What the page does for whoever writes an answer, it does without being drawn anew. */
function markWhileWriting(conversation: HTMLElement): () => void {
  // Set exactly while the page is marked; calling it takes the mark off.
  let letGo: (() => void) | undefined;
  const begin = ({ target }: FocusEvent) => {
    // `??=` asks for a mark only if there is none, so no earlier release function is overwritten
    // and lost.
    if (target instanceof Element && target.closest('form')) letGo ??= markPage('writing-reply');
  };
  // Moving from one field to the next fires `focusout` and then `focusin`, so the mark goes and
  // comes straight back.
  const end = () => {
    letGo?.();
    letGo = undefined;
  };
  conversation.addEventListener('focusin', begin);
  conversation.addEventListener('focusout', end);
  return () => {
    conversation.removeEventListener('focusin', begin);
    conversation.removeEventListener('focusout', end);
    // The conversation may go while a field still has the focus; the mark would otherwise stay on
    // the page.
    end();
  };
}

/**
 * An app comes before live chat, and e-mail is what remains. That last heading uses the address
 * and not the name, and is left blank there if no customer is known.
 */
function headingOf(ticket: Ticket): string {
  const { product, liveChat, customer } = ticket;
  const name = customerLabel(ticket);
  if (product) {
    return translate('Messages with {name} in the {product} app', { name, product: reportProducts[product] });
  }
  if (liveChat) return translate('Live chat with {name}', { name });
  return translate('Email with {email}', { email: customer?.email ?? '' });
}
