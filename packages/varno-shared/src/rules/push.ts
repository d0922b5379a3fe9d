import { z } from 'zod';
import { text, trimmedText } from './form.ts';

const key = text(1, 200);

/** PUT /push/web */
export const webPushRule = z.object({
  /** The browser's push subscription in its standard form. The server posts to the endpoint. */
  subscription: z.object({
    endpoint: text(1, 2000).pipe(z.url({ protocol: /^https$/ })),
    expirationTime: z.number().nullish(),
    keys: z.object({ p256dh: key, auth: key }),
  }),
  /** The browser's name in the person's list of devices. */
  label: trimmedText(1, 100),
  /** Sent at each start by a browser that was switched on before. */
  renew: z.boolean().default(false),
});
export type WebPush = z.output<typeof webPushRule>;
