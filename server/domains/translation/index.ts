/** Messages in the reader's language. No translator is connected to this server, and it says so. */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { TranslationStatus } from '#shared/records/translation.ts';

export const domain: Domain = {
  name: 'translation',
  routes: [
    route('GET', '/translations/status', { guests: true }, (): TranslationStatus => ({ available: false })),
  ],
};
