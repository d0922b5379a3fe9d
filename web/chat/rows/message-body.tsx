import type { ChatMessage, TicketCard } from '#shared/records/chat.ts';
import { MessageFiles } from '#web/files/public/message-files.tsx';
import { type VoiceNoteOwner, VoiceNoteOwnerContext } from '#web/files/public/voice-note-owner.ts';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { agoText } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';
import { TempLinkCard } from '../links/temp-link-card.tsx';
import { authorName } from './author-name.ts';
import { ChatTicketCard } from './chat-ticket-card.tsx';
import { EmailText } from './email-text.tsx';
import { type RowCard, type RowCardProps, rowCards } from './later-cards.ts';
import { MessageEditForm } from './message-edit-form.tsx';
import style from './message-row.module.css';

type BodyProps = RowCardProps & {
  isEditing: boolean;
  onEdited: () => void;
  onOpenThread: (() => void) | undefined;
  onOpenDiscussion: ((ticket: TicketCard) => void) | undefined;
};

export function MessageBody({ message, conversation, onOpenThread, onOpenDiscussion, ...edit }: BodyProps) {
  const { deleted, files, links, ticket, replyCount } = message;
  const inRow = { message, conversation };
  return (
    <>
      <Said {...inRow} {...edit} />
      {!deleted && (
        <>
          <Cards place="message" {...inRow} />
          {files.length > 0 && (
            <div data-files>
              <VoiceNoteOwnerContext value={asOwner(message)}>
                <MessageFiles files={files} />
              </VoiceNoteOwnerContext>
            </div>
          )}
          {links.map((link) => (
            <TempLinkCard key={link.id} link={link} message={message} />
          ))}
        </>
      )}
      {ticket && (
        <ChatTicketCard
          card={ticket}
          onOpenDiscussion={onOpenDiscussion && (() => onOpenDiscussion(ticket))}
        />
      )}
      <Cards place="foot" {...inRow} />
      {replyCount > 0 && onOpenThread && <Replies message={message} onOpen={onOpenThread} />}
    </>
  );
}

const asOwner = (message: ChatMessage): VoiceNoteOwner => ({
  messageId: message.id,
  conversationId: message.conversationId,
  seq: message.seq,
  author: authorName(message),
  mine: message.clientKey !== undefined,
});

const cardsOf = (message: ChatMessage, wanted: RowCard['place']) =>
  rowCards.filter(({ place, isOn }) => place === wanted && isOn(message));

function Cards({ place, ...inRow }: RowCardProps & { place: RowCard['place'] }) {
  // oxlint-disable-next-line react/no-array-index-key -- cards never change places
  return cardsOf(inRow.message, place).map(({ Card }, index) => <Card key={index} {...inRow} />);
}

/** What the message says: its text, or the card in place of it. */
function Said({ isEditing, onEdited, ...inRow }: RowCardProps & Pick<BodyProps, 'isEditing' | 'onEdited'>) {
  const { message } = inRow;
  const { deleted, kind, text, mentions, edited, linkNote } = message;
  if (deleted) return <p className={style.deleted}>{translate('Message deleted')}</p>;
  if (kind === 'email') return <EmailText message={message} />;
  if (isEditing) return <MessageEditForm message={message} onDone={onEdited} />;
  const [card] = cardsOf(message, 'text');
  if (card) return <card.Card {...inRow} />;
  if (!text || linkNote) return null;
  return (
    <div className={style.says}>
      <ChatText text={text} mentions={mentions} />
      {edited && <small>{translate('(edited)')}</small>}
    </div>
  );
}

function Replies({ message, onOpen }: { message: ChatMessage; onOpen: () => void }) {
  const { replyCount: n, lastReplyAt } = message;
  return (
    <button type="button" className={style.replies} onClick={onOpen}>
      <b>{n === 1 ? translate('1 reply') : translate('{n} replies', { n })}</b>
      {lastReplyAt && translate('Last reply {when}', { when: agoText(lastReplyAt) })}
    </button>
  );
}
