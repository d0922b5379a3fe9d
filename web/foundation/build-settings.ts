/** What is set when the pages are built, through environment variables that begin with `VITE_`. */

import { PUBLIC_SERVER } from '#shared/vocabulary/public-server.ts';

/** The server that apps talk to which bring their pages along. */
export const DEFAULT_SERVER_URL = text(import.meta.env.VITE_SERVER_URL, PUBLIC_SERVER).replace(/\/+$/, '');

/** The board product's own host names without `www.`, separated by spaces. */
export const LUMRA_HOSTS = text(import.meta.env.VITE_LUMRA_HOSTS, 'lumra.example').split(/\s+/);

/** The ready-made shortcut that sends what is on an iPhone's screen to the app. */
export const SIRI_SHORTCUT = text(import.meta.env.VITE_SIRI_SHORTCUT, 'https://varno.halvo.example/siri');

/** The phone app's own pages in the stores. */
export const PHONE_STORES = {
  ios: text(import.meta.env.VITE_IOS_STORE, 'https://apps.apple.com/search?term=Halvo%20Varno'),
  android: text(
    import.meta.env.VITE_ANDROID_STORE,
    'https://play.google.com/store/search?c=apps&q=Halvo%20Varno',
  ),
};

/** Where people write to when nothing in the app reaches Halvo Support. */
export const SUPPORT_EMAIL = text(import.meta.env.VITE_SUPPORT_EMAIL, 'support@halvo.example');
export const TERMS_URL = text(import.meta.env.VITE_TERMS_URL, 'https://halvo.example/terms');
export const PRIVACY_URL = text(import.meta.env.VITE_PRIVACY_URL, 'https://halvo.example/privacy');

function text(value: unknown, byDefault: string): string {
  return typeof value === 'string' && value !== '' ? value : byDefault;
}
