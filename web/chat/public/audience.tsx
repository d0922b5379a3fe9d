/*
 * Picks the sentence that tells a writer who reads along, from the kind of conversation, its
 * number of guests and whether the writer is a guest. Both components test `self` first, and both
 * leave the count of outside readers to `GuestReaders`, which a guest never gets to see.
 */
import type { ReactNode } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { useIsGuest } from '#web/foundation/me.tsx';
import { translate } from '#web/foundation/words.ts';
import { GuestReaders } from './guest-readers.tsx';

/** Who will read what is written there. */
export function Audience({ conversation }: { conversation: Conversation }): ReactNode {
  const isGuest = useIsGuest();
  const { kind, self, guests } = conversation;
  const name = conversationTitle(conversation);
  if (self) return translate('Only you can see this');
  // Has to come before the sentences below, which speak of "your team" and "your company" from a
  // member's side.
  if (isGuest) {
    return kind === 'channel'
      ? translate('Message {name} · everyone in this channel sees this', { name })
      : translate('Message {name} · everyone in this conversation sees this', { name });
  }
  if (kind === 'channel' && guests === 0) {
    return translate('Message {name} · only your team sees this', { name });
  }
  // A channel with 2 guests reads "Message {name} · 2 guests from outside your company can read
  // this"; a direct conversation with none ends after "only the two of you see this".
  return (
    <>
      {kind === 'channel' && translate('Message {name}', { name })}
      {kind === 'direct' && translate('Message {name} · only the two of you see this', { name })}
      {kind !== 'channel' &&
        kind !== 'direct' &&
        translate('Message {name} · only this group see this', { name })}
      {guests > 0 && (
        <>
          {' · '}
          <GuestReaders guests={guests} />
        </>
      )}
    </>
  );
}

/** The same for a thread, which everyone reads who reads the conversation around it. */
export function ThreadAudience({
  conversation: { self, guests },
}: {
  conversation: Conversation;
}): ReactNode {
  const isGuest = useIsGuest();
  if (self) return translate('Only you can see this');
  if (guests === 0) return translate('Reply in thread · only your team sees this');
  return (
    <>
      {translate('Reply in thread')}
      {!isGuest && (
        <>
          {' · '}
          <GuestReaders guests={guests} />
        </>
      )}
    </>
  );
}
