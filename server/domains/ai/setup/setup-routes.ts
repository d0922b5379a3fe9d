/*
 * Ties the addresses of set-ups to the functions that read, write and apply them, all behind one
 * permission. Most handlers only pass on ids and checked bodies; the rules on what is allowed in
 * which state lie in the functions they call.
 */
import { route } from '#server/core/routes.ts';
import {
  applySetupRule,
  improveSetupRule,
  newSetupHeaders,
  newSetupRule,
  setupItemRule,
} from '#shared/rules/qimo-setup.ts';
import { applyAgain, approveSetup } from './applying.ts';
import { beginSetup, improveSetup, keepItem, ownSetup, setupsOf, setupWith } from './setups.ts';

const can = 'varno.manage';
/**
 * For paths with `:setup`, whose row `ownSetup` supplies to the handler. The last route gets its
 * id in the body instead, and so has to call `ownSetup` itself before applying.
 */
const ofSetup = { can, sees: { setup: ownSetup } } as const;

export const setupRoutes = [
  route('GET', '/ketto-ai/setups', { can }, ({ member }) => ({ setups: setupsOf(member) })),
  route(
    'POST',
    '/ketto-ai/setups',
    { can, body: newSetupRule, headers: newSetupHeaders },
    ({ member, body, headers }) => ({ setup: beginSetup(member, body, headers['idempotency-key']) }),
  ),
  route('GET', '/ketto-ai/setups/:setup', ofSetup, ({ setup }) => ({ setup: setupWith(setup.id) })),
  route(
    'POST',
    '/ketto-ai/setups/:setup/improve',
    { ...ofSetup, body: improveSetupRule },
    ({ member, setup, body }) => ({ setup: improveSetup(member, setup.id, body.instruction) }),
  ),
  route('PATCH', '/ketto-ai/setups/:setup/items', { ...ofSetup, body: setupItemRule }, ({ setup, body }) => ({
    setup: keepItem(setup.id, body),
  })),
  route('POST', '/ketto-ai/setups/:setup/apply', ofSetup, ({ member, setup }) =>
    approveSetup(member, setup.id),
  ),
  route('POST', '/ketto-ai/setup/apply', { can, body: applySetupRule }, ({ member, body }) =>
    applyAgain(member, ownSetup(body.id, member).id),
  ),
];
