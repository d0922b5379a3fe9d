/** An owner is never invited: members become one. */
export const INVITABLE_ROLES = ['admin', 'manager', 'staff', 'read_only'] as const;
export type InvitableRole = (typeof INVITABLE_ROLES)[number];

export const ORGANIZATION_LIMITS = { name: 160, address: 400, phone: 40, email: 254, website: 200 } as const;

/** A place, such as Europe/Paris: all times of an organization are told in its own. */
export function isTimeZone(name: string): boolean {
  try {
    // It knows offsets such as +02:00 too, which do not follow the summer.
    return /^[a-z]/i.test(new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions().timeZone);
  } catch {
    return false;
  }
}

/** How long a finished export can be downloaded, and how many a person can make. */
export const EXPORT_LIMITS = { days: 7, aDay: 3 } as const;

/** How long after its deletion an organization's records are erased. */
export const ERASED_AFTER_DAYS = 30;

/** Whether somebody typed the name that they read. */
export const isSameName = (typed: string, name: string): boolean => plain(typed) === plain(name);

const plain = (name: string) => name.trim().replace(/\s+/g, ' ').toLowerCase();
