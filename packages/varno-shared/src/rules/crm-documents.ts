/**
 * Finding documents in the CRM, for one person: `?byUserId=`. The server asks below `CRM_API`, like for all else (`crm-exchange.ts`):
 *
 *     POST documents/search     crmDocumentSearchRule  → crmDocumentsRule
 *     POST documents/with-ids   crmDocumentIdsRule     → crmDocumentsRule
 *     GET  documents/{id}/file                         → the document
 */
import { z } from 'zod';
import { fileSearchLimits as limits } from '../vocabulary/sibbo.ts';
import { id, trimmedText, webUrl } from './form.ts';
import { namedRef } from './sibbo-lookups.ts';
import { calendarDay } from './sibbo-talk.ts';

const dayOrNull = calendarDay.nullable().default(null);

export const crmDocumentSearchRule = z.object({
  words: trimmedText(1, limits.words),
  from: dayOrNull,
  to: dayOrNull,
  sort: z.enum(['pdf', 'picture', 'document', 'sheet', 'slides', 'text']).nullable().default(null),
  clientId: id.nullable().default(null),
  limit: z.int().min(1).max(limits.hits).default(5),
});
export type CrmDocumentSearch = z.output<typeof crmDocumentSearchRule>;

export const crmDocumentIdsRule = z.object({ ids: z.array(id).min(1).max(limits.ids) });

export const crmDocumentsRule = z.object({
  data: z.array(
    z.looseObject({
      id,
      name: z.string(),
      on: calendarDay,
      /** Its page there. */
      url: webUrl(500),
      client: namedRef.nullable(),
      matched: z.enum(['name', 'inside', 'both']),
      fromPicture: z.boolean(),
      line: z.string().nullable(),
    }),
  ),
  more: z.boolean(),
});
export type CrmDocument = z.output<typeof crmDocumentsRule>['data'][number];
