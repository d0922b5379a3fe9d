import { seal } from '#server/core/secrets.ts';
import type { CrmCard } from '#shared/rules/crm.ts';

export type SealedCard = { organizationId: string; card: CrmCard };

/**
 * What lets a person put a record of the CRM into a message. It lasts as long as the text that it goes with, and says nothing to
 * whoever has it.
 */
export const cardToken = (organizationId: string, { kind, id, title, subtitle, url }: CrmCard): string =>
  seal(JSON.stringify({ organizationId, card: { kind, id, title, subtitle, url } } satisfies SealedCard));
