import type { TicketMessage } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { type Translatable, useTranslation } from '#web/ai/public/translations.ts';

/** Customers' e-mails are shown in the reader's language. */
export const asTranslatable = ({ kind, via, id, text }: TicketMessage): Translatable | undefined =>
  kind === 'in' && via === 'email' && text !== '' ? { kind: 'email', id, text } : undefined;

const NONE: Translatable = { kind: 'email', id: '', text: '' };

/** The language of the customer's last e-mail, unless somebody has answered it or it is the reader's own. */
export function useCustomerLanguage({ messages }: Ticket): string | null {
  const last = messages.at(-1);
  return useTranslation((last && asTranslatable(last)) ?? NONE)?.from ?? null;
}
