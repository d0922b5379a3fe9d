import { atMost } from '#shared/at-most.ts';

/** Requests with much to send. Browsers open few connections to a server, and the rest of the app needs some of them. */
export const inTurn = atMost(3);
