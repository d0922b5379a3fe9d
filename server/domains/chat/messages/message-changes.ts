/** What becomes of a message once it is there. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { anyOf, run, sql, update, write } from '#server/core/database.ts';
import { forbidden } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { dropCarriers } from '#server/domains/files/public/carriers.ts';
import { expireLink } from '#server/domains/files/public/temp-links.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import { messageEditRule } from '#shared/rules/chat.ts';
import { tellOfMessage } from '../public/news.ts';
import { messageFor } from './messages.ts';

export const messageChangeRoutes = [
  route('PATCH', '/chat/messages/:id', { guests: true, body: messageEditRule }, ({ member, path, body }) =>
    write(() => {
      needRight(member, path.id, 'edit');
      update('messages', { text: body.text, editedAt: now() }, sql`id = ${path.id}`);
      // Nobody new is told of an old message.
      run(
        sql`delete from mentions where messageId = ${path.id} and membershipId not in ${anyOf(body.mentions)}`,
      );
      const message = messageFor(member, path.id);
      tellOfMessage(message);
      return message;
    }),
  ),
  route('DELETE', '/chat/messages/:id', { guests: true }, ({ member, path }) =>
    write(() => {
      const { links } = needRight(member, path.id, 'delete');
      const nothing = { text: '', quoteId: null, ticketId: null, fileIds: '[]', linkIds: '[]', extras: '{}' };
      update('messages', { ...nothing, deletedAt: now(), pinnedAt: null }, sql`id = ${path.id}`);
      run(sql`delete from mentions where messageId = ${path.id}`);
      dropCarriers([path.id]);
      for (const { id } of links) expireLink(id);
      tellOfMessage(messageFor(member, path.id));
    }),
  ),
  route('POST', '/chat/messages/:id/pin', { guests: true }, ({ member, path }) =>
    pin(member, path.id, now()),
  ),
  route('DELETE', '/chat/messages/:id/pin', { guests: true }, ({ member, path }) =>
    pin(member, path.id, null),
  ),
  route('POST', '/chat/messages/:id/save', { guests: true }, ({ member, path }) => {
    const { id: messageId } = messageFor(member, path.id);
    const { membershipId, organizationId } = member;
    write(() =>
      run(sql`insert into savedMessages values (${messageId}, ${membershipId}, ${organizationId}, ${now()})
        on conflict do nothing`),
    );
  }),
  route('DELETE', '/chat/messages/:id/save', { guests: true }, ({ member, path }) => {
    write(() =>
      run(
        sql`delete from savedMessages where messageId = ${path.id} and membershipId = ${member.membershipId}`,
      ),
    );
  }),
];

function needRight(member: Member, id: string, right: keyof ChatMessage['can']): ChatMessage {
  const message = messageFor(member, id);
  if (!message.can[right]) throw forbidden();
  return message;
}

function pin(member: Member, id: string, pinnedAt: string | null): void {
  write(() => {
    const message = needRight(member, id, 'pin');
    update('messages', { pinnedAt }, sql`id = ${id}`);
    tellOfMessage(message);
  });
}
