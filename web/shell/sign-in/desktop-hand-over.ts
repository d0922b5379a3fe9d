/** The way from the browser to the desktop app: what came back for it, as a link that opens it. */

/** `auth`: somebody signed in; `mail`: a mail provider answered for a mailbox. */
export type HandOver = 'auth' | 'mail';

const VISIBLE = /^[\x21-\x7e]+$/;
const VISIBLE_OR_SPACE = /^[\x20-\x7e]+$/;

const LINKS = {
  auth: { address: 'halvovarno://auth', keys: ['code', 'state', 'error'], longest: 200 },
  mail: {
    address: 'halvovarno://mail-connect',
    keys: ['code', 'state', 'error', 'error_description'],
    longest: 4000,
  },
};

/** Anyone can open the page with any query, so only what the app expects goes on. Nothing without a `state`. */
export function desktopHandOverLink(kind: HandOver, query: string): string | undefined {
  const { address, keys, longest } = LINKS[kind];
  const given = new URLSearchParams(query);
  const copied = new URLSearchParams();
  for (const key of keys) {
    const value = given.get(key) ?? '';
    const isText = key === 'error_description';
    const fits =
      value.length <= (isText ? 500 : longest) && (isText ? VISIBLE_OR_SPACE : VISIBLE).test(value);
    if (fits) copied.set(key, value);
  }
  return copied.has('state') ? `${address}?${copied}` : undefined;
}
