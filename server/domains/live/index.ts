/** The stream of live events, who is there and who types, and where notifications go. */
import type { Domain } from '#server/core/domain.ts';
import { startKeepAlive } from '#server/core/event-streams.ts';
import { emit, openStream } from '#server/core/live-events.ts';
import { notFound } from '#server/core/refusal.ts';
import { openRoute, route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { membersIn, readableConversation } from '#server/domains/chat/public/access.ts';
import { sidebarOf } from '#server/domains/chat/public/sidebar.ts';
import { isDevelopmentOutbox } from '#server/domains/mail/public/outbox.ts';
import { typingRule } from '#shared/rules/chat.ts';
import { pushDeviceRule, webPushRule } from '#shared/rules/push.ts';
import { arrive, onlineIn } from './presence.ts';
import { keepPushDevice, keepWebPush, pushTables } from './public/push-devices.ts';

export const domain: Domain = {
  name: 'live',
  tables: pushTables,
  start: startKeepAlive,
  routes: [
    route('GET', '/events', { guests: true }, ({ member, request }) => {
      // A page that takes the stream over from another one cannot send the header.
      const after = new URL(request.url).searchParams.get('after');
      return openStream(member, request.headers.get('last-event-id') ?? after, () => arrive(member));
    }),
    route('GET', '/chat/presence', {}, ({ member }) => ({ online: onlineIn(member.organizationId) })),
    route(
      'POST',
      '/chat/conversations/:conversation/typing',
      { can: 'chat.use', guests: true, sees: { conversation: readableConversation }, body: typingRule },
      ({ member, conversation, body }) => {
        const { membershipId } = member;
        const members = membersIn(conversation.id);
        if (!members.includes(membershipId)) throw notFound();
        const membershipIds = members.filter((id) => id !== membershipId);
        emit({ membershipIds }, { type: 'typing', conversationId: conversation.id, membershipId, ...body });
      },
    ),

    route('GET', '/push/badge', { guests: true }, ({ member }) => {
      const { channels, direct, myWork } = sidebarOf(member);
      const heard = [...channels, ...direct].filter(({ notify }) => notify !== 'muted');
      return { badge: heard.reduce((sum, { unread }) => sum + unread, myWork.notifications) };
    }),
    route('PUT', '/push/web', { can: 'everyone', guests: true, body: webPushRule }, ({ member, body }) => ({
      renewed: keepWebPush(member, body),
    })),
    route(
      'PUT',
      '/push/devices',
      { can: 'everyone', guests: true, body: pushDeviceRule },
      ({ member, body }) => keepPushDevice(member, body),
    ),

    openRoute('GET', '/api/health', () => ({
      ok: true,
      emailDelivery: isDevelopmentOutbox() ? 'development-outbox' : 'smtp',
    })),
    openRoute('GET', '/api/embed', () => ({ ancestors: settings.embedAncestors })),
  ],
};
