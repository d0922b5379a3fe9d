import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';

/** What stands in an invitation's link. It waits in the tab while its reader signs in. */
const inviteTokenKey = 'ketto.invite';

export function takeToken(): string | null {
  return /[#&]token=([\w-]+)/.exec(location.hash)?.[1] ?? readFromTab(inviteTokenKey);
}

export const keepToken = (token: string | null): void => keepInTab(inviteTokenKey, token);
