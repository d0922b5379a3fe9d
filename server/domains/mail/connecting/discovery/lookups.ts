/** What the internet knows of a domain's mail. No answer is an answer too, and none takes long: somebody waits. */
import { Resolver } from 'node:dns/promises';
import { settings } from '#server/core/settings.ts';

export type Lookups = {
  /** The servers that take mail for the domain, the first one first. */
  mx: (domain: string) => Promise<string[]>;
  /** What the public list has of it, as XML. */
  directory: (domain: string) => Promise<string | undefined>;
  isThere: (host: string) => Promise<boolean>;
};

const PATIENCE_MS = 3000;
const MOST_LETTERS = 20_000;

const resolver = () => new Resolver({ timeout: PATIENCE_MS, tries: 1 });

export const lookups: Lookups = {
  mx: async (domain) => {
    const found = await resolver()
      .resolveMx(domain)
      .catch(() => []);
    return found.toSorted((a, b) => a.priority - b.priority).map(({ exchange }) => exchange.toLowerCase());
  },
  directory: async (domain) => {
    if (settings.mailDirectory === 'none') return undefined;
    try {
      const answer = await fetch(settings.mailDirectory + encodeURIComponent(domain), {
        signal: AbortSignal.timeout(PATIENCE_MS),
      });
      return answer.ok ? (await answer.text()).slice(0, MOST_LETTERS) : undefined;
    } catch {
      return undefined;
    }
  },
  isThere: async (host) => {
    const found = await Promise.allSettled([resolver().resolve4(host), resolver().resolve6(host)]);
    return found.some(({ status }) => status === 'fulfilled');
  },
};
