/** What becomes of a message once it is there. */
import type { Member } from '#server/core/accounts.ts';
import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { anyOf, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { route } from '#server/core/routes.ts';
import { dropCarriers } from '#server/domains/files/public/carriers.ts';
import { expireLinksOf } from '#server/domains/files/public/temp-links.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import { messageEditRule } from '#shared/rules/chat.ts';
import { membersIn, readableMessage } from '../public/access.ts';
import { type Told, tellOfChange } from '../public/news.ts';
import { messageFor, messageWith } from './messages.ts';

export const messageChangeRoutes = [
  route(
    'PATCH',
    '/chat/messages/:message',
    {
      can: 'chat.use',
      guests: true,
      key: 'write',
      sees: { message: messageWith('edit') },
      body: messageEditRule,
    },
    ({ member, message: { id }, body }) =>
      write(() => {
        // Whether the member may edit was settled by `messageWith('edit')` before this runs.
        // Setting `editedAt` is what makes readers see the message as edited.
        update('messages', { text: body.text, editedAt: now() }, sql`id = ${id}`);
        // Nobody new is told of an old message.
        run(
          sql`delete from mentions where messageId = ${id} and membershipId not in ${anyOf(body.mentions)}`,
        );
        // Read again after both changes, so that the answer and the news hold the new text and the
        // mentions that remain. If Ann and Ben were mentioned and the edit names Ben and Cleo, Ann
        // is dropped, Ben stays and Cleo is not added.
        const message = messageFor(member, id);
        tellOfChange(message);
        return message;
      }),
  ),
  route(
    'DELETE',
    '/chat/messages/:message',
    { can: 'chat.use', guests: true, key: 'write', sees: { message: messageWith('delete') } },
    ({ member, message }) => write(() => deleteMessage(message, member)),
  ),
  route(
    'POST',
    '/chat/messages/:message/pin',
    { can: 'chat.use', guests: true, key: 'write', sees: { message: messageWith('pin') } },
    ({ message }) => pin(message, now()),
  ),
  route(
    'DELETE',
    '/chat/messages/:message/pin',
    { can: 'chat.use', guests: true, key: 'write', sees: { message: messageWith('pin') } },
    ({ message }) => pin(message, null),
  ),
  route(
    'POST',
    '/chat/messages/:message/save',
    { can: 'chat.use', guests: true, sees: { message: readableMessage } },
    ({ member: { membershipId, organizationId }, message }) =>
      write(() => {
        // Saving twice is harmless: the second insert meets the first row and leaves it with its
        // earlier time.
        run(sql`insert into savedMessages values (${message.id}, ${membershipId}, ${organizationId}, ${now()})
        on conflict do nothing`);
        // What somebody saved is their own affair, so the event goes to that member alone and the
        // message is not announced as changed.
        emit({ membershipIds: [membershipId] }, { type: 'saved' });
      }),
  ),
  route(
    'DELETE',
    '/chat/messages/:message/save',
    { can: 'chat.use', guests: true, sees: { message: readableMessage } },
    ({ member: { membershipId }, message }) =>
      write(() => {
        // Both ids are needed in the condition, or the message would vanish from what others saved
        // too. If nothing was saved, no row goes and the event is still sent.
        run(
          sql`delete from savedMessages where messageId = ${message.id} and membershipId = ${membershipId}`,
        );
        emit({ membershipIds: [membershipId] }, { type: 'saved' });
      }),
  ),
];

/** Part of a write. */
export function deleteMessage(message: Told, { membershipId: deletedById }: Member): void {
  // The row is emptied and not removed, so its id, its `seq` and the replies that point to it stay
  // valid. Callers must have checked the right to delete, since nothing here does.
  const { id: messageId, conversationId } = message;
  // The id lists and the extras become empty JSON, not empty text, because reading a message
  // parses these columns even when it is deleted.
  const nothing = { text: '', quoteId: null, fileIds: '[]', linkIds: '[]', extras: '{}' };
  update('messages', { ...nothing, deletedAt: now(), pinnedAt: null }, sql`id = ${messageId}`);
  // Mentions and cards live in tables of their own, so emptying the row does not reach them.
  for (const table of [sql`mentions`, sql`messageCards`]) {
    run(sql`delete from ${table} where messageId = ${messageId}`);
  }
  // Other areas hear of the end with the message id and who deleted it, which the emptied row
  // itself does not record.
  tellOfEnd('chatMessage', { messageId, deletedById });
  dropCarriers([messageId]);
  expireLinksOf(messageId);
  tellOfChange(message);
  // It does not count as unread any more.
  emit({ membershipIds: membersIn(conversationId) }, { type: 'sidebar' });
}

/**
 * One function serves both routes: a time pins the message, null takes the pin away. It opens its
 * own write, so the routes do not wrap it in one.
 */
function pin(message: ChatMessage, pinnedAt: string | null): void {
  write(() => {
    update('messages', { pinnedAt }, sql`id = ${message.id}`);
    tellOfChange(message);
  });
}
