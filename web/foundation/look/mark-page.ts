/**
 * Tells the style sheets something about the whole page, as an attribute of the document element: `data-behind-dialog`.
 * With `:has()` they could find it out themselves, but then the browser looks through the page at every key.
 */
export type PageMark =
  | 'behind-dialog'
  | 'phone-focus'
  | 'under-banner'
  | 'under-call'
  | 'under-held-call'
  | 'writing-reply'
  | 'drawing';

const held = new Map<PageMark, number>();

/** It stays for as long as somebody holds it. Returns what lets go. */
export function markPage(mark: PageMark): () => void {
  const count = (change: 1 | -1) => {
    const holders = (held.get(mark) ?? 0) + change;
    held.set(mark, holders);
    document.documentElement.toggleAttribute(`data-${mark}`, holders > 0);
  };
  count(1);
  return () => count(-1);
}
