import { z } from 'zod';
import { CRM_CARD_KINDS, CRM_KEY_PREFIX } from '../vocabulary/crm.ts';
import { inEnglish } from '../words.ts';
import { id, looseClientKey, text, trimmedText, webUrl } from './form.ts';

/** Links the CRM. */
export const crmLinkSchema = z.object({
  crmUrl: webUrl(300, inEnglish('Paste the address of Halvo CRM as your browser shows it, with https://')),
  key: z
    .string()
    .trim()
    .regex(
      new RegExp(`^${CRM_KEY_PREFIX}[0-9a-f]{32}_[A-Za-z0-9_-]{43}$`),
      inEnglish('Paste the whole key from Halvo CRM'),
    ),
});

export const crmClientsQuery = z.object({ q: trimmedText(1, 120) });

/** Files a stored file with a client. The same key is the same filing, whose answer may have been lost. */
export const fileInCrmRule = z.object({ clientId: id, clientKey: looseClientKey.optional() });

/** What a page of the CRM hands over so that the server can fetch the shared record. */
export const shareTokenSchema = z.object({
  token: z.string().regex(/^v3\.[A-Za-z0-9_-]{20,}\.[A-Za-z0-9_-]{40,50}$/),
});

/** A record as a card. Pages of the CRM share only the kinds of `CRM_CARD_KINDS`; the server makes the others. */
export const crmCardSchema = z.object({
  kind: z.enum([...CRM_CARD_KINDS, 'invoice', 'quote']),
  id,
  title: text(1, 300),
  subtitle: text(0, 300).nullable(),
  url: webUrl(500),
});
export type CrmCard = z.output<typeof crmCardSchema>;
