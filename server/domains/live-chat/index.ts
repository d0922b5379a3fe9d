/**
 * The chat on organizations' websites. Each begins a ticket; what the team answers there reaches the visitor.
 *
 * public/chats.ts     for those who open a chat or answer in one by themselves
 * settings.ts         how an organization has set its chat up; websites.ts: where it may show; countries.ts: to whom
 * visitor-routes.ts   what a website and its visitors ask; puzzles.ts: what a chat begins with
 * reading.ts          what a visitor reads; waiting.ts: how their page hears of it at once; presence.ts: who is there
 */
import { run, sql, whenWritten } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { withTemporaryFile } from '#server/core/files.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { route } from '#server/core/routes.ts';
import { liveChatUpdateSchema } from '#shared/rules/live-chat.ts';
import { LIVE_CHAT_LOGO_MAX_BYTES } from '#shared/vocabulary/live-chat.ts';
import { keepCountryList, loadCountryList } from './countries.ts';
import { chatLogo } from './logo.ts';
import { keepPresence } from './presence.ts';
import { changeLiveChat, changeLogo, liveChatSettings, widgetWith } from './settings.ts';
import { liveChatTables } from './tables.ts';
import { visitorRoutes } from './visitor-routes.ts';
import { allowWaits, endWaits } from './waiting.ts';
import { previewHolders } from './websites.ts';

export const domain: Domain = {
  name: 'live-chat',
  after: ['tickets'],
  tables: liveChatTables,
  start: () => {
    const ends = [allowWaits(), keepPresence(), keepCountryList()];
    return () => {
      for (const end of ends) end();
    };
  },
  tellVisitor: (ticketId) => whenWritten(() => endWaits(ticketId)),
  exports: {
    'Live chat': ({ organizationId }) =>
      sql`select changed as settings from liveChatSettings where organizationId = ${organizationId}`,
  },
  notExported: ['visitorChats', 'visitorChoices'],
  atEnd: {
    // Websites show no bubble any more, and visitors reach none of their chats.
    organization: ({ organizationId }) => {
      for (const table of [sql`liveChatSettings`, sql`visitorChats`]) {
        run(sql`delete from ${table} where organizationId = ${organizationId}`);
      }
    },
  },
  pages: [
    { path: '/lc/preview', file: 'visitors.html', holders: previewHolders },
    {
      path: '/lc/:widget',
      file: 'visitors.html',
      holders: ({ widget = '' }) => widgetWith(widget)?.origins ?? [],
    },
  ],
  routes: [
    route('GET', '/live-chat', { can: 'varno.manage' }, ({ member }) => liveChatSettings(member)),
    route('PUT', '/live-chat', { can: 'varno.manage', body: liveChatUpdateSchema }, ({ member, body }) => {
      changeLiveChat(member, body);
      if (body.enabled) void loadCountryList();
      return liveChatSettings(member);
    }),
    route('PUT', '/live-chat/logo', { can: 'varno.manage' }, async ({ member, request }) => {
      const upload = uploadOf(request, LIVE_CHAT_LOGO_MAX_BYTES);
      changeLogo(member, await withTemporaryFile(upload, chatLogo));
      return liveChatSettings(member);
    }),
    route('DELETE', '/live-chat/logo', { can: 'varno.manage' }, ({ member }) => changeLogo(member, null)),
    ...visitorRoutes,
  ],
};
