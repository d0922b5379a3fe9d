/*
 * Chooses how to draw a system message by the note it carries, and wraps the result in a list
 * item. The item has the same kind of id that scrollToMessage looks up, and can take the focus
 * from code, which the arrow keys and the tab stop of the list build on. Reports and joins have
 * components of their own; the other two forms are drawn here.
 */
import { Link } from 'react-router';
import type { ChatMessage } from '#shared/records/chat.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { listText } from '#web/foundation/format.ts';
import look from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import type { RowConversation } from '../row-conversation.ts';
import { messageElementId } from '../scroll-to-message.ts';
import { JoinedLine } from './joined-line.tsx';
import { ProblemReport } from './problem-report.tsx';
import style from './system-message.module.css';

/** What nobody wrote into the conversation: who came, which apps left, a reported problem, where a ticket came from. */
export function SystemMessageRow({
  message,
  conversation,
}: {
  message: ChatMessage;
  conversation: RowConversation;
}) {
  // The notes are asked in a fixed order: report, joined, appsLeft. The first one present wins,
  // and a message with none of them is told as made from another message.
  const { id, at, report, joined, appsLeft } = message;
  return (
    <li id={messageElementId(id)} tabIndex={-1} className={style.row}>
      {report ? (
        <ProblemReport message={message} report={report} />
      ) : joined ? (
        <JoinedLine message={message} joined={joined} conversation={conversation} />
      ) : appsLeft ? (
        <p>
          {translate('This channel is private now. Apps that stopped hearing it: {apps}', {
            apps: listText(appsLeft),
          })}{' '}
          <Ago time={at} />
        </p>
      ) : (
        <MadeFrom message={message} />
      )}
    </li>
  );
}

/**
 * Without a source it says only "a team chat message". With one, the link carries the element id
 * of the original as its hash, such as #msg-42 for the message 42, so that it names the row and
 * not just the conversation.
 */
function MadeFrom({ message: { source, text, at } }: { message: ChatMessage }) {
  return (
    <>
      <p>
        {translate('Made from')}{' '}
        {source ? (
          <>
            {translate('a message by')} <b dir="auto">{source.author ?? translate('someone')}</b>{' '}
            {translate('in')}{' '}
            <Link
              to={`/app/chat/${source.conversationId}#${messageElementId(source.messageId)}`}
              className={look.link}
              dir="auto"
            >
              {source.title}
            </Link>
          </>
        ) : (
          translate('a team chat message')
        )}{' '}
        <Ago time={at} />
      </p>
      {text && (
        <blockquote>
          <ChatText text={text} mentions={[]} />
        </blockquote>
      )}
    </>
  );
}
