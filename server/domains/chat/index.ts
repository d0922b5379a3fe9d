import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { clientKey, id, trimmedText } from '#shared/rules/form.ts';
import { sidebarOf } from './conversations.ts';
import { writeDemoChat } from './demo.ts';
import { chatTables } from './tables.ts';

const newMessageRule = z.object({
  text: trimmedText(1, 20_000),
  mentions: z.array(id).max(50).default([]),
  clientKey,
  parentId: id.nullish(),
});

export const chat: Domain = {
  name: 'chat',
  tables: chatTables,
  demo: writeDemoChat,
  routes: [
    route('GET', '/chat/sidebar', { guests: true }, ({ member }) => sidebarOf(member)),
    route(
      'POST',
      '/chat/conversations/:id/messages',
      { guests: true, can: 'chat.use', body: newMessageRule },
      ({ member, path, body }) =>
        write(() => {
          const conversationId = path.id;
          const members = all<{ membershipId: string }>(
            sql`select membershipId from conversationMembers where conversationId = ${conversationId}`,
          ).map(({ membershipId }) => membershipId);
          if (!members.includes(member.membershipId)) throw notFound();
          const messageId = randomUUID();
          const at = now();
          run(
            sql`update conversations set lastSeq = lastSeq + 1, lastMessageAt = ${at} where id = ${conversationId}`,
          );
          const seq = get<{ lastSeq: number }>(
            sql`select lastSeq from conversations where id = ${conversationId}`,
          )?.lastSeq;
          insert('messages', {
            id: messageId,
            conversationId,
            organizationId: member.organizationId,
            seq,
            at,
            authorId: member.membershipId,
            text: body.text,
            clientKey: body.clientKey,
          });
          emit({ membershipIds: members }, { type: 'message', conversationId, messageId });
          return { id: messageId, conversationId, seq, at, text: body.text };
        }),
    ),
  ],
};
