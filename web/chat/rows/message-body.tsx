/*
 * Draws everything below the head of a message in a fixed order: what it says, its GIF, forwarded
 * block, cards, files, links, reactions and replies. `MessageBody` lays these out and leaves the
 * first to `Said`, which picks exactly one form for it. The common row properties travel as one
 * object, `inRow`, because the cards of other features need them unchanged. A deleted message
 * keeps only its notice, the cards at the foot, the reaction bar and the way to its replies.
 */
import type { ChatMessage } from '#shared/records/chat.ts';
import { TranslatedText } from '#web/ai/public/translated-text.tsx';
import { MessageFiles } from '#web/files/public/message-files.tsx';
import { type VoiceNoteOwner, VoiceNoteOwnerContext } from '#web/files/public/voice-note-owner.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { GifView } from '../gifs/gif-view.tsx';
import { TempLinkCard } from '../links/temp-link-card.tsx';
import { authorName } from '../public/author-name.ts';
import type { CardProps } from '../public/in-chat.ts';
import { ReactionBar } from '../reactions/reaction-bar.tsx';
import { EmailText } from './email-text.tsx';
import { ForwardedBlock } from './forwarded-block.tsx';
import { cardsAt, isSaidByCard } from './message-cards.tsx';
import { LeftEdit, MessageEditForm } from './message-edit-form.tsx';
import style from './message-row.module.css';
import { isOnlyEmoji } from './only-emoji.ts';

/**
 * What a card is given apart from its own data; `cardsAt` adds `card` for each one.
 */
type InRow = Omit<CardProps<unknown>, 'card'>;
type BodyProps = InRow & {
  isEditing: boolean;
  onEdited: () => void;
  onOpenThread: (() => void) | undefined;
};

/**
 * The three properties that only the body needs are taken off first, so that `inRow` holds just
 * what cards may see.
 */
export function MessageBody({ isEditing, onEdited, onOpenThread, ...inRow }: BodyProps) {
  const { message } = inRow;
  const { deleted, replyCount } = message;
  // For a deleted message the four are read from `NOTHING`, so the checks below find no GIF, no
  // forwarded block and two empty lists. Cards do not pass through here, hence their own
  // `!deleted` check further down.
  const { gif, forwarded, files, links } = deleted ? NOTHING : message;
  return (
    <>
      <Said {...inRow} {...{ isEditing, onEdited }} />
      {gif && <GifView gif={gif} />}
      {forwarded && <ForwardedBlock forwarded={forwarded} />}
      {!deleted && cardsAt('message', inRow)}
      {files.length > 0 && (
        <div data-files>
          <VoiceNoteOwnerContext value={asOwner(message)}>
            <MessageFiles files={files} />
          </VoiceNoteOwnerContext>
        </div>
      )}
      {links.length > 0 && links.map((link) => <TempLinkCard key={link.id} link={link} message={message} />)}
      {cardsAt('foot', inRow)}
      <ReactionBar message={message} isLocked={inRow.conversation.archived} />
      {replyCount > 0 && onOpenThread && <Replies message={message} onOpen={onOpenThread} />}
    </>
  );
}

/** What a deleted message carries. */
const NOTHING: Pick<ChatMessage, 'gif' | 'forwarded' | 'files' | 'links'> = { files: [], links: [] };

/**
 * Tells a voice note which message it belongs to. A `clientKey` is on the reader's own messages,
 * so its presence gives `mine`.
 */
const asOwner = (message: ChatMessage): VoiceNoteOwner => ({
  messageId: message.id,
  conversationId: message.conversationId,
  seq: message.seq,
  author: authorName(message),
  mine: message.clientKey !== undefined,
});

/** What the message says: its text, or the card in place of it. */
function Said({ isEditing, onEdited, ...inRow }: Omit<BodyProps, 'onOpenThread'>) {
  // The order of the checks below matters, as the first that fits decides.
  const { message } = inRow;
  const { id, deleted, kind, text, mentions, edited, linkNote } = message;
  // Comes before the check for editing: when a message is deleted while its writer changes it, the
  // form gives way to the notice and `LeftEdit` shows the words left over.
  if (deleted) {
    return (
      <>
        <p className={style.deleted}>{translate('Message deleted')}</p>
        <LeftEdit message={message} />
      </>
    );
  }
  // E-mails have their own view, and standing before the next line it also means that they never
  // turn into the edit form.
  if (kind === 'email') return <EmailText message={message} />;
  if (isEditing) return <MessageEditForm message={message} onDone={onEdited} />;
  // The card replaces the text altogether, so a message with both shows only the card here.
  if (isSaidByCard(message)) return cardsAt('text', inRow);
  // A message may be only a GIF or files and have no text. With `linkNote` the text is just the
  // names of its links, so for `film.mov` nothing is drawn here.
  if (!text || linkNote) return null;
  return (
    <div className={classes(style.says, isOnlyEmoji(text) && style.onlyEmoji)}>
      <TranslatedText
        of={{ kind: 'chat', id, text }}
        draw={(text) => <ChatText text={text} mentions={mentions} />}
      >
        <ChatText text={text} mentions={mentions} />
      </TranslatedText>
      {edited && <small>{translate('(edited)')}</small>}
    </div>
  );
}

/**
 * A component of its own because `useAgoText` is a hook: `Replies` draws it only when there is a
 * time, and a hook may not be called under a condition.
 */
const LastReply = ({ at }: { at: string }) => translate('Last reply {when}', { when: useAgoText(at) });

function Replies({ message, onOpen }: { message: ChatMessage; onOpen: () => void }) {
  // `lastReplyAt` may be missing even when there are replies; then the button shows the count
  // alone.
  const { replyCount: n, lastReplyAt } = message;
  return (
    <button type="button" className={style.replies} onClick={onOpen}>
      <b>{n === 1 ? translate('1 reply') : translate('{n} replies', { n })}</b>
      {lastReplyAt && <LastReply at={lastReplyAt} />}
    </button>
  );
}
