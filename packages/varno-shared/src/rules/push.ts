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

/** 32 bytes in base64url. */
const secret = z.string().regex(/^[\w-]{43}$/);

/** What the phone's push service calls it. */
const phoneToken = text(1, 4096).regex(/^[\x21-\x7e]+$/);
/** A phone may not know it. */
const appVersion = trimmedText(0, 40);

/** PUT /push/devices: an app that shows notifications by itself. */
export const pushDeviceRule = z.discriminatedUnion('platform', [
  /** `token`: the id that the app made for this computer. */
  z.object({ platform: z.literal('desktop'), token: secret, appVersion: trimmedText(1, 40) }),
  z.object({ platform: z.literal('ios'), token: phoneToken, appVersion }),
  z.object({ platform: z.literal('android'), token: phoneToken, appVersion }),
  /** How an iPhone rings. With its key, a push can say who calls without telling those who carry it. */
  z.object({ platform: z.literal('ios_voip'), token: phoneToken, appVersion, callKey: secret.optional() }),
]);
export type PushedApp = z.output<typeof pushDeviceRule>;

/** POST /push/web/remove */
export const webPushRemovalRule = z.object({ endpoint: text(1, 2000) });
