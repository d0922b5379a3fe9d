import type { Me } from '#shared/records/me.ts';

/** What is asked now still has to reach the server in time. */
const MARGIN_MS = 15_000;

/** Whether the sign-in is recent enough for what changes who gets in. */
export const hasFreshSignIn = ({ recentAuthUntil }: Pick<Me['session'], 'recentAuthUntil'>): boolean =>
  recentAuthUntil !== null && Date.parse(recentAuthUntil) > Date.now() + MARGIN_MS;
