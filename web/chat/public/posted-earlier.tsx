import { Link } from 'react-router';
import type { SentMessage } from '#shared/records/chat.ts';
import { relativeTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { SAME_THING_MS } from '#web/foundation/send-once.ts';
import { serverNow } from '#web/foundation/server-clock.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { messageElementId } from '../rows/scroll-to-message.ts';

/**
 * Whether what a sheet has just sent stood there long before: the answer to an earlier press had got lost. Nobody would find
 * it at the end of the conversation, so the sheet stays open; its next press posts another one.
 */
export const wasPostedEarlier = ({ at, deleted }: SentMessage): boolean =>
  deleted || serverNow() - Date.parse(at) > SAME_THING_MS;

export function PostedEarlier({ sent, onShow }: { sent: SentMessage; onShow: () => void }) {
  const { id, conversationId, at } = sent;
  return (
    <Notice kind="info">
      {translate('You posted this {when} already. Send it again to post another one.', {
        when: relativeTime(at, serverNow()),
      })}{' '}
      <Link to={`/app/chat/${conversationId}#${messageElementId(id)}`} className={text.link} onClick={onShow}>
        {translate('Show')}
      </Link>
    </Notice>
  );
}
