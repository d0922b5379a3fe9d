/**
 * Which calendars somebody has connected in the CRM. The server asks, as `crm-exchange.ts` describes:
 *
 *     GET  calendars               ?byUserId=               → crmCalendarsRule
 */
import { z } from 'zod';
import { text } from './form.ts';

export const crmCalendarsRule = z.object({
  /** The person works there. */
  member: z.boolean(),
  calendars: z
    .array(
      z.object({
        /** `google`, `microsoft`, `icloud` or `zoom`. */
        provider: text(1, 40),
        label: text(0, 200),
        /** `attention`: its person has to look after it. */
        status: text(0, 40),
      }),
    )
    .max(50),
  /** Where they change that. */
  manageUrl: text(0, 500).nullable(),
});
export type CrmCalendars = z.output<typeof crmCalendarsRule>;
