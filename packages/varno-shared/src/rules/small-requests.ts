/** Rules of single requests whose screens have no others. */
import { z } from 'zod';
import { id, text } from './form.ts';

/** The newest release of the phone app. */
export const appReleaseQuery = z.object({ platform: z.enum(['ios', 'android']) });

/** GET /app/release answers it, or null. `build`: its number in the store; `notes`: what is new. */
export const appReleaseRule = z.object({
  version: text(1, 40),
  build: z.int().positive(),
  notes: z.array(text(1, 500)).max(20).default([]),
  storeUrl: z.url({ protocol: /^https$/ }),
});
export type AppRelease = z.output<typeof appReleaseRule>;

/** Who takes over the open work of a former member. */
export const handOverRule = z.object({ toMembershipId: id });

/** Clears a one-time code; pages may send no body. */
export const clearCodeRule = z.object({ erase: z.boolean().optional() }).default({});

/** Whether clearing a code also deletes, for good, the e-mail that brought it. */
export const codePrefsRule = z.object({ eraseOnClear: z.boolean() });

export const introSeenRule = z.object({ seen: z.literal(true) });
