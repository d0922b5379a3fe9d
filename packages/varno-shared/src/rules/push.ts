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

/** PUT /push/devices: an app that shows notifications by itself. */
export const pushDeviceRule = z.object({
  platform: z.literal('desktop'),
  /** The id that the app made for this computer. */
  token: z.string().regex(/^[\w-]{43}$/),
  appVersion: trimmedText(1, 40),
});
export type DesktopDevice = z.output<typeof pushDeviceRule>;

/** POST /push/web/remove */
export const webPushRemovalRule = z.object({ endpoint: text(1, 2000) });
