/** What stands in an invitation's link. It waits in the tab while its reader signs in. */
const inviteTokenKey = 'ketto.invite';

export function takeToken(): string | null {
  return /[#&]token=([\w-]+)/.exec(location.hash)?.[1] ?? keptToken();
}

function keptToken(): string | null {
  try {
    return sessionStorage.getItem(inviteTokenKey);
  } catch {
    return null;
  }
}

export function keepToken(token: string | null): void {
  try {
    if (token === null) sessionStorage.removeItem(inviteTokenKey);
    else sessionStorage.setItem(inviteTokenKey, token);
  } catch {
    // It works as long as it stands in the address.
  }
}
