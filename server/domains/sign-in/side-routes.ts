/** Phones ask for what they hold beside their session, see `side-sessions.ts`. */
import { accountRoute } from '#server/core/routes.ts';
import { openSideSession } from '#server/core/side-sessions.ts';
import { activeOrganizationRule } from '#shared/rules/me.ts';

export const sideRoutes = (['push', 'share'] as const).map((kind) =>
  accountRoute('POST', `/me/${kind}-sessions`, { body: activeOrganizationRule }, ({ account, body }) => ({
    access_token: openSideSession(account, body.organizationId, kind),
  })),
);
