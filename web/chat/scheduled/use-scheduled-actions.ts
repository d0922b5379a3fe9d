import { useMutation, useQueryClient } from '@tanstack/react-query';
import type { ScheduledMessage } from '#shared/records/chat.ts';
import { dueTime } from '#web/foundation/format.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { insertSentMessage } from '../data/loaded-messages.ts';
import { changeScheduled, deleteScheduled, scheduledKey, sendScheduled } from './queries.ts';

/** What its writer can still do with a message that waits. After a failure too, the lists show how it stands. */
export function useScheduledActions({ id, text, conversationId }: ScheduledMessage) {
  const toast = useToast();
  const queries = useQueryClient();
  const onSettled = () => queries.invalidateQueries({ queryKey: scheduledKey });
  return {
    edit: useMutation({
      mutationFn: (changed: { sendAt: string; text: string }) =>
        changeScheduled(id, { sendAt: changed.sendAt, ...(changed.text !== text && { text: changed.text }) }),
      onSuccess: ({ sendAt }) => toast(translate('Scheduled for {when}', { when: dueTime(sendAt) })),
      onSettled,
    }),
    sendNow: useMutation({
      mutationFn: () => sendScheduled(id),
      onSuccess: (sent) => {
        insertSentMessage(queries, conversationId, sent);
        toast(translate('Message sent'));
      },
      onSettled,
    }),
    remove: useMutation({
      mutationFn: () => deleteScheduled(id),
      onSuccess: () => toast(translate('Scheduled message deleted')),
      onSettled,
    }),
  };
}
