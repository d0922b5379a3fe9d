/**
 * What the AI engine may not know goes there under a short name, and comes back as itself: ids as `t1` or `p2`, e-mail
 * addresses as `email1@hidden.example`. So an answer can name nothing that was not in the record, whatever strangers wrote into it.
 */

const ID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
/** Fields that tell which record is meant. Everything else is text, and an id in there is a stranger's. */
const TELLS_WHICH = /^(?:ids?|ref|assignee|cited|with)$|Ids?$/;
const SHORT = /^[a-z]\d{1,4}$/;
/** Bounded, or a long text without an end would take for ever. */
const ADDRESS = /[^\s@<>()[\]",;:'`|]{1,64}@(?:[\p{L}\p{N}-]{1,63}\.){1,8}[\p{L}\p{N}-]{2,63}/gu;
const HIDDEN_ADDRESS = /email\d{1,5}@hidden\.example/gi;

/** Of no record. Null or a shorter list could mean everything. */
export const NO_ID = '00000000-0000-0000-0000-000000000000';

type Change = (text: string, key: string, within: string) => string;

export function shortNames() {
  const named = new Map<string, string>();
  const meant = new Map<string, string>();
  const counts = new Map<string, number>();
  const nameFor = (value: string, beginning: string, end = '') => {
    const known = named.get(value);
    if (known !== undefined) return known;
    const count = (counts.get(beginning) ?? 0) + 1;
    const name = `${beginning}${count}${end}`;
    counts.set(beginning, count);
    named.set(value, name);
    meant.set(name, value);
    return name;
  };

  const hide: Change = (text, key, within) => {
    if (TELLS_WHICH.test(key)) {
      // `tickets: [{ id }]` are t1 and t2, and so is a `ticketId`.
      if (ID.test(text)) return nameFor(text, (/^(?:id|ref)$/.test(key) ? within : key).charAt(0) || 'r');
      if (!meant.has(text)) meant.set(text, text);
      return text;
    }
    if (!text.includes('@')) return text;
    return text.replace(ADDRESS, (address) => nameFor(address.toLowerCase(), 'email', '@hidden.example'));
  };
  const bringBack: Change = (text, key) => {
    if (!TELLS_WHICH.test(key)) {
      return text.replace(HIDDEN_ADDRESS, (name) => meant.get(name.toLowerCase()) ?? name);
    }
    return meant.get(text) ?? (ID.test(text) || SHORT.test(text) ? NO_ID : text);
  };
  return {
    hide: <Value>(record: Value): Value => changed(record, hide) as Value,
    /** What the record did not name becomes the id of nothing. */
    bringBack: (answer: object): object => changed(answer, bringBack) as object,
  };
}

function changed(value: unknown, change: Change, key = '', within = ''): unknown {
  if (typeof value === 'string') return change(value, key, within);
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((one: unknown) => changed(one, change, key, within));
  return Object.fromEntries(
    Object.entries(value).map(([name, one]) => [name, changed(one, change, name, key)]),
  );
}
