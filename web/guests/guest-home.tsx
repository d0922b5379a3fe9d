/*
 * Sends a guest on to the conversation with the latest message, be it a channel or a direct one.
 * On a phone layout it goes to the general home page instead. Only a guest without any
 * conversation gets to read something here.
 */
import { Navigate } from 'react-router';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { useMe } from '#web/foundation/me.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

/** Leads a guest to where somebody wrote last. */
export function GuestHome() {
  const { organization } = useMe().me;
  const isNarrow = usePhoneLayout();
  const { data, error } = useChatSidebar();
  // This needs no sidebar data, so it comes before the wait for it.
  if (isNarrow) return <Navigate to="/app/home" replace />;
  // Data counts before an error: if loading anew fails while an earlier answer is there, the guest
  // is still led on.
  if (!data) return error ? <ErrorNotice error={error} /> : <SkeletonRows />;
  const newest = newestConversation(data);
  if (newest) return <Navigate to={`/app/chat/${newest.id}`} replace />;
  const name = organization?.name ?? '';
  return (
    <PageHead
      title={name}
      lead={translate(
        'You are a guest of {name}: you see the channels they invite you to. You are not in any channel right now.',
        { name },
      )}
    />
  );
}

/** Where nobody has written yet comes last. */
export const newestConversation = ({ channels, direct }: Pick<ChatSidebar, 'channels' | 'direct'>) =>
  [...channels, ...direct].toSorted((a, b) => {
    // The times are compared as strings, newest first. A missing one becomes the empty string,
    // which is smaller than any other, so it sinks to the end. Equal ones keep their order,
    // channels before direct conversations. With no conversations at all the result is undefined.
    const [first, second] = [a.lastMessageAt ?? '', b.lastMessageAt ?? ''];
    return first === second ? 0 : first > second ? -1 : 1;
  })[0];
