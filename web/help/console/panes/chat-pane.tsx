/*
 * Draws the chat side of a support visit: either one conversation with its messages, or the place
 * to pick one. The selected id belongs to the parent, which hears of changes through
 * onConversation. The conversation's details are looked up in the list query, while its messages
 * come from a query of their own, so messages can show before the details are known. Hidden
 * messages are replaced by a placeholder with a few facts in place of their words.
 */
import type { VisitMessage as Message, VisitConversation } from '#shared/records/support-visits.ts';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { translate } from '#web/foundation/words.ts';
import { ShownToSupportTag } from '../../public/shown-tag.tsx';
import { peopleCountText } from '../people-count.ts';
import { useVisitConversations, useVisitMessages } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';
import { VisitConversationList } from './conversation-list.tsx';
import { HiddenItem } from './hidden-item.tsx';
import { joined, LetterAvatar, ShowOlder, timeSeen, VisitPaneHead, VisitQueryView } from './pane-parts.tsx';
import { conversationKinds, filesText, messagesText, repliesText } from './pane-words.ts';
import style from './panes.module.css';

type VisitChatPaneProps = {
  scope: VisitScope;
  /**
   * Null while nothing is picked.
   */
  conversationId: string | null;
  onConversation: (id: string | null) => void;
};

/**
 * The list is queried on every layout, even where this pane does not draw it, because the open
 * conversation takes its title and counts from there.
 */
export function VisitChatPane({ scope, conversationId, onConversation }: VisitChatPaneProps) {
  const isPhone = usePhoneLayout();
  const conversations = useVisitConversations(scope);
  if (conversationId) {
    // Searches only the pages loaded so far. A conversation on a later page gives undefined, and
    // the head then falls back to a plain title without facts.
    const conversation = conversations.data?.pages
      .flatMap(({ data }) => data)
      .find(({ id }) => id === conversationId);
    return (
      <Conversation
        key={conversationId}
        scope={scope}
        id={conversationId}
        conversation={conversation}
        onBack={() => onConversation(null)}
      />
    );
  }
  // On a phone this pane holds the list itself; on wider layouts it only points to the list beside
  // it.
  return (
    <>
      <VisitPaneHead title={translate('Chat')} />
      {isPhone ? (
        <VisitConversationList query={conversations} current={null} onPick={onConversation} />
      ) : (
        <EmptyState
          title={translate('Pick a conversation')}
          text={translate('Pick a channel or a direct message on the left.')}
        />
      )}
    </>
  );
}

/**
 * Channels get a leading "# ", as in "# general", and a nameless one still keeps the sign: "#
 * untitled".
 */
function titleOf({ kind, name }: VisitConversation): string {
  if (kind === 'channel') return `# ${name ?? translate('untitled')}`;
  return name ?? translate('Untitled');
}

type ConversationProps = {
  scope: VisitScope;
  id: string;
  conversation: VisitConversation | undefined;
  onBack: () => void;
};

function Conversation({ scope, id, conversation, onBack }: ConversationProps) {
  // Runs whether or not the conversation was found in the list, since the id alone is enough.
  const messages = useVisitMessages(scope, id);
  return (
    <>
      <VisitPaneHead title={conversation ? titleOf(conversation) : translate('Conversation')}>
        {conversation && (
          <small>
            {joined(
              translate(conversationKinds[conversation.kind]),
              peopleCountText(conversation.members),
              messagesText(conversation.messages),
              conversation.archived && translate('archived'),
            )}
          </small>
        )}
        <Button variant="ghost" size="sm" onClick={onBack}>
          {translate('All conversations')}
        </Button>
      </VisitPaneHead>
      <VisitQueryView query={messages}>
        {({ pages }) => {
          // Joins the pages in the order they were loaded; ShowOlder sits below the list to fetch
          // further ones.
          const all = pages.flatMap(({ data }) => data);
          if (all.length === 0) return <EmptyState title={translate('No messages here')} />;
          return (
            <>
              <ul aria-label={translate('Messages')} className={style.messages}>
                {all.map((message) => (
                  <VisitMessage key={message.id} message={message} />
                ))}
              </ul>
              <ShowOlder query={messages} />
            </>
          );
        }}
      </VisitQueryView>
    </>
  );
}

/** Who is named in it is no concern of the visitor's. */
const NOBODY: readonly never[] = [];

function VisitMessage({ message }: { message: Message }) {
  // The message's text is renamed to words, because text is already the imported style module
  // here.
  const { id, authorFirstName, at, edited, deleted, hidden, files, text: words, replies } = message;
  // Author and time are worked out once for both forms, so a hidden message still tells who wrote
  // it and when. Its words are not passed to HiddenItem, and the shown tag is left off.
  const author = authorFirstName ?? translate('Someone');
  const time = timeSeen(at);
  return (
    <li>
      <LetterAvatar name={author} square />
      <div>
        <p>
          <b dir="auto">{author}</b>{' '}
          <span className={text.muted}>
            {joined(time, edited && translate('edited'), deleted && translate('deleted'))}
          </span>{' '}
          {!hidden && <ShownToSupportTag />}
        </p>
        {hidden ? (
          <HiddenItem
            id={id}
            kind="message"
            dense
            facts={[author, time, files > 0 && translate('with {files}', { files: filesText(files) })]}
          />
        ) : (
          <div dir="auto" className={style.words}>
            <ChatText text={words || translate('(no text)')} mentions={NOBODY} />
          </div>
        )}
        {replies > 0 && <small>{repliesText(replies)}</small>}
      </div>
    </li>
  );
}
