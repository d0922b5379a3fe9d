/*
 * Shows the messages of a conversation that still wait to be sent, narrowed to one thread or, with
 * a null parentId, to those outside any thread. The edit function goes down to the rows, and the
 * dialog it belongs to is rendered beside the list.
 */
import { translate } from '#web/foundation/words.ts';
import { useEditScheduled } from './edit-scheduled.tsx';
import { useScheduledMessages } from './queries.ts';
import style from './scheduled.module.css';
import { ScheduledRow } from './scheduled-row.tsx';

/** Above a composer: what the person has written there to be sent later. */
export function ScheduledStrip({
  conversationId,
  parentId,
}: {
  conversationId: string;
  parentId: string | null;
}) {
  const { data: messages = [] } = useScheduledMessages(conversationId);
  const waiting = messages.filter((message) => message.parentId === parentId);
  // The dialog stands outside the section, so it stays in the tree when the last waiting message
  // goes.
  const { edit, dialog } = useEditScheduled();
  return (
    <>
      {waiting.length > 0 && (
        <section tabIndex={-1} aria-label={translate('Scheduled messages')} className={style.strip}>
          <ul>
            {waiting.map((message) => (
              <ScheduledRow key={message.id} message={message} onEdit={edit} />
            ))}
          </ul>
        </section>
      )}
      {dialog}
    </>
  );
}
