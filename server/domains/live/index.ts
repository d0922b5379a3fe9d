/** The stream of live events, and the server's own health. */
import type { Domain } from '#server/core/domain.ts';
import { openStream, startKeepAlive } from '#server/core/live-events.ts';
import { openRoute, route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';

export const live: Domain = {
  name: 'live',
  start: startKeepAlive,
  routes: [
    route('GET', '/events', { guests: true }, ({ member, request }) =>
      openStream(member, request.headers.get('last-event-id')),
    ),
    openRoute('GET', '/api/health', () => ({ ok: true })),
    openRoute('GET', '/api/embed', () => ({ ancestors: settings.embedAncestors })),
  ],
};
