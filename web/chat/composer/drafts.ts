/** Takes unsent messages to the server and back, so that a text that was begun here goes on in another browser. */
import type { ChatDraft } from '#shared/records/chat.ts';
import { bothTexts } from '#shared/texts/both-texts.ts';
import { taggedIn } from '#shared/vocabulary/chat-messages.ts';
import { ApiError } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import type { MentionPerson } from '#web/foundation/compose/mentions.ts';
import { peopleQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { keptMessages } from '../data/kept-messages.ts';
import type { WritingPlace } from '../data/pending-message.ts';
import { putDraft, readDrafts, readPage, threadQuery } from '../data/queries.ts';
import { allPending } from '../data/sending.ts';
import { readScheduled } from '../scheduled/queries.ts';
import { hasGone, NOTHING, type UnsentMessage, type UnsentStore, withoutText } from './unsent-message.ts';

export const draftSaveDelayMs = 700;

const saving = new Set<UnsentStore>();

/** Saves what the server does not have yet, one text after the other. When that fails, the device has it still. */
export async function saveDraft(place: WritingPlace, store: UnsentStore): Promise<void> {
  const { text, draftKey, saved } = store.get();
  if (text === saved || saving.has(store)) return;
  saving.add(store);
  try {
    const { text: kept = text } = (await putDraft(place, { text, draftKey, known: saved })) ?? {};
    store.set((now) => (now.draftKey === draftKey && !hasGone(draftKey) ? withSaved(now, text, kept) : now));
  } catch (error) {
    if (!(error instanceof ApiError && error.code === 'sent')) return;
    await leaveSent(place, store, draftKey);
  } finally {
    saving.delete(store);
  }
  await saveDraft(place, store);
}

/** A text was sent from another device. What that did not send goes on here as a text of its own. */
export async function leaveSent(place: WritingPlace, store: UnsentStore, draftKey: string): Promise<void> {
  const { text, draftKey: here } = store.get();
  if (here !== draftKey) return;
  const isSaid = await wasSaid(place, text);
  store.set((now) => {
    if (now.draftKey !== draftKey) return now;
    return isSaid && now.text === text
      ? { ...NOTHING, files: now.files }
      : { ...now, draftKey: newClientKey(), saved: '' };
  });
}

/** Whether the newest messages of the person hold these words, or one that waits for its time. */
async function wasSaid({ writerId, conversationId, parentId }: WritingPlace, text: string): Promise<boolean> {
  const holdsIt = (message: { text: string }) => message.text.includes(text.trim());
  try {
    const messages = parentId
      ? (await appQueryCache.fetchQuery({ ...threadQuery(parentId), staleTime: 0 })).replies
      : (await readPage(conversationId, {})).messages;
    const own = messages.filter(({ author }) => author?.membershipId === writerId);
    return own.some(holdsIt) || (await readScheduled(conversationId)).some(holdsIt);
  } catch {
    return false;
  }
}

/** `saved`: what stands there now, with words that its writer had left on another device. */
function withSaved(message: UnsentMessage, sent: string, saved: string): UnsentMessage {
  const text = bothTexts(sent, saved, message.text);
  return text === '' && saved === '' ? withoutText(message) : { ...message, text, saved };
}

/** Brings what was written elsewhere. Whoever types meanwhile keeps what they have. */
export async function restoreDraft(
  place: WritingPlace,
  store: UnsentStore,
  before = store.get(),
): Promise<void> {
  try {
    const [drafts, people] = await Promise.all([
      readDrafts(),
      appQueryCache.ensureQueryData(peopleQuery).catch(() => []),
    ]);
    const draft = drafts.find(
      ({ conversationId, parentId, draftKey }) =>
        conversationId === place.conversationId &&
        parentId === place.parentId &&
        !isOnItsWay(place.writerId, draftKey),
    );
    const others = people.filter(({ membershipId }) => membershipId !== place.writerId);
    store.set((now) => (now === before ? withDraft(now, draft, others) : now));
  } catch {
    // The device has what was written here.
  }
  await saveDraft(place, store);
}

/** The server forgets a draft only when its message arrives, which another window may be sending. */
const isOnItsWay = (writerId: string, draftKey: string | null) =>
  draftKey !== null &&
  (hasGone(draftKey) ||
    [...allPending(), ...keptMessages(writerId)].some((message) => message.draftKey === draftKey));

/** What a box holds once it is known what the server has for it. */
export function withDraft(
  here: UnsentMessage,
  draft: Pick<ChatDraft, 'text' | 'draftKey'> | undefined,
  people: readonly MentionPerson[],
): UnsentMessage {
  const isNewer = here.text !== here.saved;
  if (isNewer && (!draft || draft.draftKey === here.draftKey)) return here;
  if (!draft) return here.text === '' ? here : withoutText({ ...here, urgent: false });
  if (!isNewer && draft.text === here.text) return here;
  // Written here without a connection, while another text was begun elsewhere.
  const own = isNewer ? here.text.trim() : '';
  const text = own ? `${draft.text}\n\n${own}` : draft.text;
  return {
    text,
    tagged: taggedIn(text, people).map(({ membershipId, name }) => ({ membershipId, name })),
    access: here.access,
    urgent: here.urgent,
    files: here.files,
    ...(here.crm && { crm: here.crm }),
    draftKey: draft.draftKey ?? newClientKey(),
    saved: draft.text,
  };
}
