/** An app's sign-in that goes through this browser. */

import { wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/** The app's words for where it runs, such as "your Mac". */
type Device = { device?: string };

/** Those of our apps for computers. */
const DEVICES = [wordKey('your Mac'), wordKey('your Windows computer'), wordKey('your Linux computer')];

export function deviceText(device = ''): string {
  const known = DEVICES.find((one) => one === device);
  return known ? translate(known) : device || translate('your phone or tablet');
}

/** Whether an app waits for somebody to sign in here. */
export async function waitingApp(): Promise<Device | null> {
  const app = await ask<Device & { waiting: boolean }>('waiting');
  return app?.waiting ? app : null;
}

/** The app that wants to go on with the account that is signed in here, `name`. */
export const pendingApp = () => ask<Device & { name: string }>('pending');

/** Answers where to go for another account, or nothing when the app no longer waits. */
export async function switchAccount(): Promise<string | undefined> {
  const answer = await fetch('/api/auth/native/switch', {
    method: 'POST',
    headers: { 'X-Ketto-Request': '1' },
    cache: 'no-store',
  });
  const { redirectTo } = (answer.ok ? await answer.json() : {}) as { redirectTo?: string };
  return redirectTo;
}

/** Whatever goes wrong, there is then no such app. */
async function ask<Answer>(what: string): Promise<Answer | null> {
  try {
    const answer = await fetch(`/api/auth/native/${what}`, { cache: 'no-store' });
    return answer.ok ? ((await answer.json()) as Answer) : null;
  } catch {
    return null;
  }
}
