/*
 * Puts together what stands inside a message's row: first what it says, then its files and links,
 * its cards, the reactions and the way to its replies. The parts from `rowParts` and `rowCards`
 * are looked up while drawing, and a part that is absent there is left out. A card marked
 * `instead` takes the place of the text; the others stand below it.
 */
import type { ChatMessage, TicketCard } from '#shared/records/chat.ts';
import { MessageFiles } from '#web/files/public/message-files.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { agoText } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';
import { EmailText } from './email-text.tsx';
import style from './message-row.module.css';
import type { RowConversation } from './message-row.tsx';
import { rowCards, rowParts } from './row-parts.ts';

type BodyProps = {
  message: ChatMessage;
  conversation: RowConversation;
  isEditing: boolean;
  onEdited: () => void;
  /**
   * Where it is undefined, the count of replies is not drawn, even if there are some.
   */
  onOpenThread: (() => void) | undefined;
  /**
   * The card gets a function that already holds its ticket, or undefined where this is undefined.
   */
  onOpenDiscussion: ((ticket: TicketCard) => void) | undefined;
};

export function MessageBody({ onOpenThread, onOpenDiscussion, ...body }: BodyProps) {
  const { message, conversation } = body;
  const { deleted, files, links, ticket, replyCount } = message;
  const { TempLinkCard, ChatTicketCard, ReactionBar } = rowParts;
  const inRow = { message, conversation };
  return (
    <>
      <Said {...body} />
      {!deleted && (
        <>
          {files.length > 0 && (
            <div data-files>
              <MessageFiles files={files} />
            </div>
          )}
          {TempLinkCard && links.map((link) => <TempLinkCard key={link.id} link={link} message={message} />)}
        </>
      )}
      {rowCards.map(({ instead, isOn, Card }, place) =>
        // oxlint-disable-next-line react/no-array-index-key -- the list of cards never changes
        !instead && isOn(message) ? <Card key={place} {...inRow} /> : null,
      )}
      {ticket && ChatTicketCard && (
        <ChatTicketCard
          card={ticket}
          onOpenDiscussion={onOpenDiscussion && (() => onOpenDiscussion(ticket))}
        />
      )}
      {ReactionBar && <ReactionBar {...inRow} />}
      {replyCount > 0 && onOpenThread && <Replies message={message} onOpen={onOpenThread} />}
    </>
  );
}

/** What the message says: its text, or the card in place of it. */
function Said({ message, conversation, isEditing, onEdited }: Omit<BodyProps, `onOpen${string}`>) {
  // The order below decides: a deleted e-mail shows only that it was deleted, and an e-mail never
  // turns into the edit form.
  const { deleted, kind, text, mentions, edited, linkNote } = message;
  const { MessageEditForm } = rowParts;
  if (deleted) return <p className={style.deleted}>{translate('Message deleted')}</p>;
  if (kind === 'email') return <EmailText message={message} />;
  // Without a form in `rowParts`, a message that is being edited goes on showing its text or card.
  if (isEditing && MessageEditForm) return <MessageEditForm message={message} onDone={onEdited} />;
  // The first match wins. A second card marked `instead` would appear nowhere, as the list of
  // cards below the text skips that kind.
  const card = rowCards.find(({ instead, isOn }) => instead && isOn(message));
  if (card) return <card.Card message={message} conversation={conversation} />;
  // With a `linkNote` the text is not drawn, even if there is one.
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
