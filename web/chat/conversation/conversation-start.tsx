/*
 * Greets the reader of a conversation with a heading that depends on its kind, a hint about
 * threads and tickets, and the next steps open to them. The rights in can, together with what is
 * already set, decide which buttons appear: a channel that has an email address is not offered
 * one. Each button just calls onOpen with the name of a dialog (edit, add or email), so nothing is
 * requested or changed here.
 */
import type { Conversation } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { OpenSettings } from '../channels/settings-dialogs.tsx';
import style from './conversation.module.css';

/** What stands in a conversation before its first message. */
export function ConversationStart({
  conversation,
  onOpen,
}: {
  conversation: Conversation;
  onOpen: OpenSettings;
}) {
  const { kind, self, description, emailAddress, can } = conversation;
  return (
    <div className={style.start}>
      <h2>{headingOf(conversation)}</h2>
      {kind === 'channel' && (
        <p>
          {description || translate('No description yet.')}{' '}
          {can.manage && (
            <button type="button" className={text.link} onClick={() => onOpen('edit')}>
              {translate('Edit description')}
            </button>
          )}
        </p>
      )}
      <p>
        {translate(
          'Reply in a thread to keep each topic together. Share a ticket here to discuss it with the team.',
        )}
      </p>
      {can.addMembers && !self && (
        <Button variant="secondary" onClick={() => onOpen('add')}>
          {translate('Add people')}
        </Button>
      )}
      {kind === 'channel' && can.changeEmail && !emailAddress && (
        <p>
          {translate('Want website leads or alerts here?')}{' '}
          <button type="button" className={text.link} onClick={() => onOpen('email')}>
            {translate('Give this channel an email address')}
          </button>
        </p>
      )}
    </div>
  );
}

function headingOf(conversation: Conversation): string {
  const { kind, self } = conversation;
  const name = conversationTitle(conversation);
  // This check comes before those on kind, because notes to self can be of the kind direct and
  // would otherwise reach the last line, as a talk between the person and themselves. A channel
  // titled #tea passes it and gets "Welcome to #tea".
  if (self) return translate('Your notes to self');
  if (kind === 'channel') return translate('Welcome to {name}', { name });
  if (kind === 'group') return translate('This is the start of your conversation with {name}', { name });
  return translate('This conversation is just between you and {name}', { name });
}
