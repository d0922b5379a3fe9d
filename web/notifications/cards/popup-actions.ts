/** What the buttons of a card do. Each answers whether it worked; whoever pressed is told when it did not. */
import type { PopupCard } from '#shared/records/popups.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { attemptsByName, sendOnce } from '#web/foundation/send-once.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { markNewsRead } from '../public/queries.ts';
import { answerMessage, answerTicket, takeTicket } from '../queries.ts';
import { answeredThread } from './keep-answer.ts';
import { isTestPopup, popupStore } from './popup-store.ts';

export type PopupActions = {
  close: (card: PopupCard) => void;
  markRead: (card: PopupCard) => Promise<boolean>;
  open: (card: PopupCard) => Promise<boolean>;
  assign: (card: PopupCard) => Promise<boolean>;
  /** The card stays, to tell that the answer has gone. */
  reply: (card: PopupCard, text: string) => Promise<boolean>;
};

type Surroundings = {
  toast: ReturnType<typeof useToast>;
  /** The person's membership, if they have one. */
  meId: () => Promise<string | null>;
  /** Hears of each card that is finished. */
  removed?: (notificationId: string) => void;
};

export function popupActions(
  navigate: (path: string) => unknown,
  { toast, meId, removed }: Surroundings,
): PopupActions {
  const fail = (reason = translate('That did not work. Try again.')): false => {
    toast(reason, 'error');
    return false;
  };
  const close = ({ notificationId }: PopupCard) => {
    popupStore.remove(notificationId);
    removed?.(notificationId);
  };
  /** What was done to the card's matter counts, whether or not this arrives. */
  const noteRead = async (card: PopupCard) => {
    if (!isTestPopup(card)) await markNewsRead({ ids: [card.notificationId] }).catch(() => {});
  };

  return {
    close,
    markRead: async (card) => {
      try {
        if (!isTestPopup(card)) await markNewsRead({ ids: [card.notificationId] });
      } catch {
        return fail();
      }
      close(card);
      return true;
    },
    open: async (card) => {
      void noteRead(card);
      close(card);
      navigate(card.url);
      return true;
    },
    assign: async (card) => {
      if (!isTestPopup(card)) {
        try {
          const me = await meId();
          if (!me || !card.ticketId) return fail();
          await takeTicket(card.ticketId, me);
        } catch (error) {
          // Somebody else was quicker.
          return fail(wasRefused(error) && error.code === 'taken' ? error.message : undefined);
        }
        await noteRead(card);
      }
      close(card);
      return true;
    },
    reply: async (card, written) => {
      const text = written.trim();
      if (text === '') return false;
      if (isTestPopup(card)) return true;
      try {
        if (!(await send(card, text))) return fail();
      } catch (error) {
        // What they wrote before has gone after all.
        return fail(wasRefused(error) && error.code === 'sent' ? error.message : undefined);
      }
      await noteRead(card);
      return true;
    },
  };
}

const attemptsAt = attemptsByName();

async function send(card: PopupCard, text: string): Promise<boolean> {
  const { notificationId, kind, ticketId, conversationId } = card;
  const attempts = attemptsAt(notificationId);
  if (kind === 'live_chat') {
    if (!ticketId) return false;
    await sendOnce(attempts, { text }, (answer) => answerTicket(ticketId, answer));
  } else {
    if (!conversationId) return false;
    const parentId = answeredThread(card);
    const message = { text, ...(parentId !== null && { parentId }) };
    await sendOnce(attempts, message, (answer) => answerMessage(conversationId, answer));
  }
  return true;
}
