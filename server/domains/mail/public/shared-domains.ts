import { KNOWN_PROVIDERS } from '../connecting/discovery/known-providers.ts';

const SHARED = new Set(KNOWN_PROVIDERS.flatMap(({ domains }) => domains));

/** Whether addresses there are those of all kinds of people: what holds for one of them holds for nobody else. */
export const isSharedDomain = (domain: string): boolean => SHARED.has(domain.toLowerCase());
