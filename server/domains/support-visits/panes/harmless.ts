/**
 * What a visitor reads of people: their names. An address says more than who somebody is, so only its outline is seen, also
 * where it stands in place of a name.
 */

const initial = (text = '') => `${/^./u.exec(text)?.[0] ?? ''}…`;

/** "h…@m….example" */
function outline(address: string): string {
  const at = address.lastIndexOf('@');
  const labels = address.slice(at + 1).split('.');
  const ending = labels.length > 1 ? `.${labels.at(-1)}` : '';
  return `${initial(address.slice(0, at))}@${initial(labels[0])}${ending}`;
}

const ADDRESSES = /[^\s@<>"'(),;:]+@[^\s@<>"'(),;:]+/g;

/** What people call something, such as a mailbox. */
export const withoutAddresses = (text: string): string => text.replaceAll(ADDRESSES, outline);

/** Somebody's name, or what is seen of their address where they have none. */
export const nameSeen = (name: string | null, address: string | null): string =>
  withoutAddresses(name?.trim() || address?.trim() || '');

export const firstNameOf = (name: string): string => withoutAddresses(name.trim()).split(/\s+/)[0] ?? '';

export const firstNameOrNull = (name: string | null): string | null =>
  name === null ? null : firstNameOf(name);
