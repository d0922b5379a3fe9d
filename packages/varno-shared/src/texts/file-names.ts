/** What Windows refuses in names; the others take everything but the slash. */
// oxlint-disable-next-line no-control-regex -- these too
const REFUSED = /[<>:"/\\|?*\u0000-\u001F]/g;
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

/** The name as every system takes it. */
export function safeFileName(name: string): string {
  const safe = name.replace(REFUSED, '-').replace(/[. ]+$/, '');
  return DEVICE.test(safe) ? `_${safe}` : safe || 'file';
}

/** The names, each made different from the earlier ones and from `taken`. Capitals make no difference. */
export const uniqueFileNames = (names: readonly string[], taken: Iterable<string> = []): string[] =>
  names.map(uniqueNames(taken));

/** The same for names that come one after the other. */
export function uniqueNames(taken: Iterable<string> = []): (name: string) => string {
  const given = new Set([...taken].map((name) => name.toLowerCase()));
  /** Thousands of pictures may be called "image.png". */
  const next = new Map<string, number>();
  return (name) => {
    const dot = name.lastIndexOf('.');
    const [stem, ending] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
    const wanted = name.toLowerCase();
    let k = next.get(wanted) ?? 2;
    let unique = name;
    for (; given.has(unique.toLowerCase()); k += 1) unique = `${stem} (${k})${ending}`;
    next.set(wanted, k);
    given.add(unique.toLowerCase());
    return unique;
  };
}
