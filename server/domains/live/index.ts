/** The stream of live events, who is there and who types. */
import { fromAreas } from '#server/core/areas.ts';
import type { Domain } from '#server/core/domain.ts';
import { heardBefore, startKeepAlive } from '#server/core/event-streams.ts';
import { emit, openStream } from '#server/core/live-events.ts';
import { notFound } from '#server/core/refusal.ts';
import { holdersOfApp } from '#server/core/requests/holders.ts';
import { openRoute, route } from '#server/core/routes.ts';
import { membersIn, readableConversation } from '#server/domains/chat/public/access.ts';
import { isDevelopmentOutbox } from '#server/domains/mail/public/outbox.ts';
import { typingRule } from '#shared/rules/chat.ts';
import { arrive, onlineIn } from './public/presence.ts';

export const domain: Domain = {
  name: 'live',
  start: startKeepAlive,
  routes: [
    route('GET', '/events', { guests: true }, ({ member, request }) => {
      // Without the header the device is null, not missing.
      const listener = { ...member, device: request.headers.get('x-varno-device') };
      return openStream(listener, heardBefore(request), () => {
        // Each area's greeting runs before arrive, which may emit that the person is online.
        for (const [, greet] of fromAreas('greet')) greet(member);
        // What arrive returns has to be called once for each page that closes: it counts the page
        // down, and after the last one the person stays online for another ten seconds.
        return arrive(member);
      });
    }),
    route('GET', '/chat/presence', {}, ({ member }) => ({ online: onlineIn(member.organizationId) })),
    route(
      'POST',
      '/chat/conversations/:conversation/typing',
      { can: 'chat.use', guests: true, sees: { conversation: readableConversation }, body: typingRule },
      ({ member, conversation, body }) => {
        const { membershipId } = member;
        const members = membersIn(conversation.id);
        // Somebody outside the conversation gets this 404 before anything is emitted, so its
        // members hear nothing of the attempt.
        if (!members.includes(membershipId)) throw notFound();
        // The one who types is left out: of Ann and Ben, only Ben hears that Ann types. Alone in a
        // conversation, the list is empty.
        const membershipIds = members.filter((id) => id !== membershipId);
        emit({ membershipIds }, { type: 'typing', conversationId: conversation.id, membershipId, ...body });
      },
    ),

    openRoute('GET', '/api/health', () => ({
      ok: true,
      emailDelivery: isDevelopmentOutbox() ? 'development-outbox' : 'smtp',
    })),
    openRoute('GET', '/api/embed', () => ({ ancestors: holdersOfApp() })),
  ],
};
