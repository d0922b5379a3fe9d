/*
 * Bundles three mutations for one scheduled message: change it, send it at once, or delete it.
 * Each calls the matching request with the message's id and confirms with a toast once the server
 * has answered.
 */
import { useMutation } from '@tanstack/react-query';
import type { ScheduledMessage } from '#shared/records/chat.ts';
import { dueTime } from '#web/foundation/format.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { insertSentMessage } from '../data/loaded-messages.ts';
import { changeScheduled, deleteScheduled, sendScheduled } from './queries.ts';

/** What its writer can still do with a message that waits. */
export function useScheduledActions({ id, text, conversationId }: ScheduledMessage) {
  const toast = useToast();
  return {
    edit: useMutation({
      // The text goes along only if it differs from the one given to the hook. With just a new
      // time the request holds sendAt alone, since spreading false adds nothing.
      mutationFn: (changed: { sendAt: string; text: string }) =>
        changeScheduled(id, { sendAt: changed.sendAt, ...(changed.text !== text && { text: changed.text }) }),
      onSuccess: ({ sendAt }) => toast(translate('Scheduled for {when}', { when: dueTime(sendAt) })),
    }),
    sendNow: useMutation({
      mutationFn: () => sendScheduled(id),
      onSuccess: (sent) => {
        // The answer is the message as sent; it goes into the loaded messages of the conversation
        // before the toast says so.
        insertSentMessage(conversationId, sent);
        toast(translate('Message sent'));
      },
    }),
    remove: useMutation({
      mutationFn: () => deleteScheduled(id),
      onSuccess: () => toast(translate('Scheduled message deleted')),
    }),
  };
}
