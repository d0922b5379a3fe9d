import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';

/** What stands in an invitation's link. It waits in the tab while its reader signs in. */
const inviteTokenKey = 'ketto.invite';

/** `fragment`: that of the page's address. */
export function takeToken(fragment: string): string | null {
  return /[#&]token=([\w-]+)/.exec(fragment)?.[1] ?? readFromTab(inviteTokenKey);
}

export const keepToken = (token: string | null): void => keepInTab(inviteTokenKey, token);
