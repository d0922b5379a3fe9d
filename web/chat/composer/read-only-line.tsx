/*
 * Stands where a person may read a conversation but not write in it. It gives one reason, picked
 * from the conversation's state, and below it the words that were left unsent in the same place.
 */
import type { Conversation } from '#shared/records/chat.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import style from './chat-composer.module.css';
import { LeftMessage } from './left-message.tsx';

type ReadOnlyLineProps = { conversation: Conversation; parentId: string | null };

/** In place of the composer: why the person cannot write there. */
export const ReadOnlyLine = ({ conversation, parentId }: ReadOnlyLineProps) => (
  <div className={style.readOnly}>
    <p>{whyReadOnly(conversation)}</p>
    <LeftMessage conversationId={conversation.id} parentId={parentId} />
  </div>
);

/**
 * The first match wins, so the order matters: an archived ticket is called archived, and a channel
 * that was handed over gets the sentence about that.
 */
function whyReadOnly({ kind, archived, handedOver, formerNames }: Conversation): string {
  if (archived) return translate('This channel is archived.');
  if (kind === 'ticket') {
    return translate('You can read this discussion. Writing in it needs Staff or above.');
  }
  if (handedOver) {
    return translate('This conversation was handed to you to read. You cannot write in it.');
  }
  if (kind === 'channel') return translate('You can read this conversation.');
  const last = formerNames.at(-1);
  if (!last) {
    return translate('They are no longer members of this vavado. You can still read this conversation.');
  }
  // For Ana, Ben and Cem, `last` is Cem and the slice holds Ana and Ben. A single name leaves the
  // slice empty, which is the case for the singular sentence.
  const others = withCommas(formerNames.slice(0, -1));
  return others
    ? translate('{who} are no longer members of this vavado. You can still read this conversation.', {
        who: translate('{others} and {last}', { others, last }),
      })
    : translate('{who} is no longer a member of this vavado. You can still read this conversation.', {
        who: last,
      });
}
