import { LeftWords } from '#web/foundation/compose/left-words.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { emptyReply, useReplyStore } from './unsent-reply.ts';

/** What somebody was writing to a customer who cannot be answered any more. */
export function LeftReply({ ticketId }: { ticketId: string }) {
  const store = useReplyStore(ticketId);
  return <LeftWords text={useStorePart(store, ({ text }) => text)} onDiscard={() => emptyReply(store)} />;
}
