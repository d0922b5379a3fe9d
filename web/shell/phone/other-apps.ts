/** Other apps of the phone: those that call and text, the browser, the store. */
import { Browser } from '@capacitor/browser';
import { PHONE_STORES } from '#web/foundation/build-settings.ts';
import { appLaunchAddresses, callingApps, telNumber } from '#web/foundation/contact/calling-apps.ts';
import type { NativeHost } from '#web/foundation/host/phone-host.ts';
import { isIphone, phonePlatform, VarnoText } from './native-plugins.ts';

/**
 * iPhones are asked about address schemes, and the page matches the answer to the apps it knows.
 * Elsewhere the plugin itself lists and opens the apps.
 */
export const texting: NonNullable<NativeHost['texting']> = {
  apps: async (kind) => {
    if (!isIphone) return (await VarnoText.apps({ kind })).apps;
    const known = callingApps(kind);
    // One question covers the schemes of all known apps. The set drops a scheme that two apps
    // share.
    const { schemes } = await VarnoText.canOpen({
      schemes: [...new Set(known.flatMap((app) => app.schemes))],
    });
    const isHere = (scheme: string) => schemes.includes(scheme);
    // One scheme that can be opened is enough for an app to count as present.
    return known.filter((app) => app.schemes.some(isHere)).map(({ id, name }) => ({ id, name }));
  },
  open: async (kind, { id }, tel) => {
    if (!isIphone) return (await VarnoText.open({ kind, id, number: telNumber(tel) })).opened;
    const urls = appLaunchAddresses(kind, id, tel);
    // With no address to try, the answer is false and the plugin is not called.
    return urls.length > 0 && (await VarnoText.openFirst({ urls })).opened;
  },
};

export const openExternal = (url: string): Promise<void> => Browser.open({ url });

/**
 * A launch that fails counts as not opened, so the store page in the browser comes next. False
 * means that this failed too.
 */
export async function openStore(url: string): Promise<boolean> {
  const asked = isIphone ? VarnoText.openFirst({ urls: [url] }) : VarnoText.openUrl({ url });
  const { opened } = await asked.catch(() => ({ opened: false }));
  if (opened) return true;
  return openExternal(PHONE_STORES[phonePlatform]).then(
    () => true,
    () => false,
  );
}
