/**
 * What people have typed but not sent: one text for each conversation and thread. It goes on on whatever device they come to;
 * where that has not heard yet what they wrote elsewhere, both are kept.
 */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { ChatDraft } from '#shared/records/chat.ts';
import { type MessageDraft, messageDraftRule } from '#shared/rules/chat.ts';
import { bothTexts } from '#shared/texts/both-texts.ts';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { readableConversation, readableConversations } from '../public/access.ts';

/** No save is under way for longer. */
const LATEST_SAVE_MS = 30 * DAY_MS;

export const draftRoutes = [
  route('GET', '/chat/drafts', { guests: true }, ({ member }) => ({
    data: all<ChatDraft>(
      sql`select conversationId, nullif(parentId, '') as parentId, text, draftKey, updatedAt
          from chatDrafts join conversations on conversations.id = conversationId
          where membershipId = ${member.membershipId} and ${readableConversations(member)} order by updatedAt desc`,
    ),
  })),
  route(
    'PUT',
    '/chat/conversations/:conversation/draft',
    { can: 'chat.use', guests: true, sees: { conversation: readableConversation }, body: messageDraftRule },
    ({ member, conversation, body }) => write(() => saveDraft(member, conversation.id, body)),
  ),
];

/** Answers the whole text where another device had a part in it that this one did not know. */
function saveDraft(
  { membershipId, organizationId, sessionId }: Member,
  conversationId: string,
  draft: MessageDraft,
): { text: string } | undefined {
  const { draftKey, known } = draft;
  const parentId = draft.parentId ?? '';
  if (get(sql`select 1 from sentDrafts where membershipId = ${membershipId} and draftKey = ${draftKey}`)) {
    throw new Refusal(409, 'sent', 'This text was sent already.');
  }
  const place = sql`membershipId = ${membershipId} and conversationId = ${conversationId} and parentId = ${parentId}`;
  const isEmptied = draft.text.trim() === '';
  const elsewhere =
    known !== undefined &&
    get<{ text: string }>(
      sql`select text from chatDrafts where ${place} and sessionId is not ${sessionId} and text <> ${known}
            and (draftKey = ${draftKey} or not ${isEmptied})`,
    );
  const text = elsewhere ? bothTexts(known, elsewhere.text, draft.text) : draft.text;
  if (text.length > MESSAGE_TEXT_LIMIT) {
    throw new Refusal(409, 'too_long', 'Together with what you wrote on another device, this is too long.');
  }
  if (text.trim() === '') {
    // Another device may have begun a text of its own there.
    run(sql`delete from chatDrafts where ${place} and ifnull(draftKey = ${draftKey}, true)`);
  } else {
    run(
      sql`insert into chatDrafts
          values (${membershipId}, ${conversationId}, ${parentId}, ${organizationId}, ${draftKey}, ${text}, ${now()}, ${sessionId})
          on conflict do update set draftKey = excluded.draftKey, text = excluded.text, updatedAt = excluded.updatedAt,
            sessionId = excluded.sessionId`,
    );
  }
  return text === draft.text ? undefined : { text };
}

type Said = { text: string; fileIds?: readonly string[]; linkIds?: readonly string[] };

/**
 * The message that a text became already, when this says nothing more: the person had it in another box too, or the answer
 * to an earlier attempt was lost.
 */
export function messageOf(
  { membershipId }: Member,
  draftKey: string | undefined,
  { text, fileIds = [], linkIds = [] }: Said,
): { id: string } | undefined {
  const files = JSON.stringify([...fileIds, ...linkIds]);
  return get(
    sql`select messages.id from sentDrafts join messages on messages.id = messageId
        where membershipId = ${membershipId} and draftKey = ${draftKey} and text = ${text} and not exists (
          select value from json_each(${files})
          except select value from json_each(fileIds) except select value from json_each(linkIds))`,
  );
}

type Gone = { text: string; draftKey?: string | undefined; knownDraft?: string | undefined };

/** Part of a write: that text has gone. Whatever else was typed since stays. `messageId`: what it became. */
export function forgetDraft(
  { membershipId, organizationId, sessionId }: Member,
  { text, draftKey, knownDraft }: Gone,
  messageId: string | null = null,
): void {
  if (!draftKey) return;
  const draft = sql`membershipId = ${membershipId} and draftKey = ${draftKey}`;
  if (knownDraft !== undefined) {
    // Words from another device, of which the sender did not know, are a text of their own from now on.
    run(
      sql`update chatDrafts set draftKey = ${randomUUID()}
          where ${draft} and sessionId is not ${sessionId} and text <> ${knownDraft} and instr(${text}, trim(text)) = 0`,
    );
  }
  run(sql`delete from chatDrafts where ${draft}`);
  run(
    sql`insert into sentDrafts (membershipId, draftKey, organizationId, at, messageId)
        values (${membershipId}, ${draftKey}, ${organizationId}, ${now()}, ${messageId})
        on conflict do update set at = excluded.at, messageId = coalesce(excluded.messageId, messageId)`,
  );
  emit({ membershipIds: [membershipId] }, { type: 'draft_sent', draftKey });
  run(sql`delete from sentDrafts where at < ${fromNow(-LATEST_SAVE_MS)}`);
}
