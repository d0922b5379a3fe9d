import type { Domain } from '#server/core/domain.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import { newMessageRule, readMarkRule } from '#shared/rules/chat.ts';
import { unreadByOrganization } from './conversations.ts';
import { writeDemoChat } from './demo.ts';
import { markRead, postMessage, pushPreview } from './messages.ts';
import { sidebarOf } from './sidebar.ts';
import { chatTables } from './tables.ts';

export const chat: Domain = {
  name: 'chat',
  tables: chatTables,
  demo: writeDemoChat,
  routes: [
    route('GET', '/chat/sidebar', { guests: true }, ({ member }) => sidebarOf(member)),
    accountRoute('GET', '/me/unread', {}, ({ account }) => ({ data: unreadByOrganization(account.userId) })),
    route(
      'POST',
      '/chat/conversations/:id/messages',
      { guests: true, can: 'chat.use', body: newMessageRule },
      ({ member, path, body }) => postMessage(member, path.id, body),
    ),
    route(
      'POST',
      '/chat/conversations/:id/read',
      { guests: true, body: readMarkRule },
      ({ member, path, body }) => markRead(member, path.id, body.seq),
    ),
    route('GET', '/chat/messages/:id/push-preview', { guests: true }, ({ member, path }) =>
      pushPreview(member, path.id),
    ),
  ],
};
