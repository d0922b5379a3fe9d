import { wasRefused } from '#web/foundation/api.ts';

/** An upload that broke off may come again, and a proxy in between cannot speak for the server. */
export const isRefusedForGood = (error: unknown): boolean =>
  wasRefused(error) && error.code !== 'incomplete' && error.code !== 'internal';
