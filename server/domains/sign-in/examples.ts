/*
 * Gives the route with `:approval` a real id: it lets a sign-in ask the user's devices, then takes
 * the last one listed.
 */
import type { Examples } from '#server/core/testing.ts';
import { askOtherDevices, signInsFor } from '#server/outside/halvo-account/approvals.ts';

export const examples: Examples = {
  own: {
    '/sign-in-approvals/:approval': ({ userId }) => {
      askOtherDevices({
        userId,
        sessionId: undefined,
        authenticator: false,
        device: 'Chrome on Windows',
        network: undefined,
      });
      return signInsFor({ userId, sessionId: '' }).at(-1)?.approval.id ?? '';
    },
  },
};
