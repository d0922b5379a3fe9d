import type { ChatDraft, ChatMessage } from '#shared/records/chat.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import type { Place } from '../data/sending.ts';

export const readDrafts = () => readList<ChatDraft>('/chat/drafts');

/** Of text in any script, whose letters take up to three bytes. */
const MOST_LETTERS_ALIVE = 15_000;

/** Somebody may close the page right after they stopped typing. */
export const putDraft = ({ conversationId, parentId }: Place, text: string, draftKey: string) =>
  apiRequest(
    'PUT',
    `/chat/conversations/${conversationId}/draft`,
    { parentId, text, draftKey },
    { keepalive: text.length < MOST_LETTERS_ALIVE },
  );

/** `mentions`: those of the message that the text still holds. */
export const editMessage = (id: string, text: string, mentions: readonly string[]) =>
  apiRequest<ChatMessage>('PATCH', `/chat/messages/${id}`, { text, mentions });
