/**
 * What the presenter draws on the file that everybody sees. The marks are in no other place than the presenter's page:
 * whoever comes asks for them there, and so does whoever had lost the way to it.
 */
import type { CallMarkMessage, SlideMark } from '#shared/rules/marks.ts';
import { trackOwnerIdentity } from '#shared/vocabulary/calls.ts';
import { wordKey } from '#shared/words.ts';
import type { SlideInkMessage } from '#web/files/public/slides/slide-ink.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { createStore } from '#web/foundation/store.ts';
import { askedPage, ownFile } from './presenting.ts';
import { change, session } from './session.ts';

export const MOST_MARKS = 400;
const MOST_NUMBERS = 4000;
const MOST_BYTES = 20_000;
const LASER_MS = 1500;

const PAGE_FULL = wordKey('This page holds no more marks. Clear it to go on drawing.');

export type CallMarks = {
  /** The presented file. */
  file: string | null;
  /** By the pages' numbers, from 0. Later marks lie on top. */
  pages: Readonly<Record<number, readonly SlideMark[]>>;
  /** Finished or erased: what still comes of them from before counts for nothing. */
  over: ReadonlySet<string>;
};

const blank = (file: string | null): CallMarks => ({ file, pages: {}, over: new Set() });

export const callMarks = createStore(blank(null));
/** Where the presenter points. */
export const callLaser = createStore<{ slide: number; x: number; y: number } | null>(null);
let hidingLaser: ReturnType<typeof setTimeout> | undefined;

const marksOn = ({ pages }: CallMarks, slide: number): readonly SlideMark[] => pages[slide] ?? [];

/** The same marks when the message changes nothing. Those that it leaves alone stay the same objects. */
export function applyMark(marks: CallMarks, message: CallMarkMessage): CallMarks {
  if (marks.file !== message.f || message.t === 'laser' || message.t === 'hello') return marks;
  if (message.t === 'reset')
    return { ...marks, pages: {}, over: withAll(marks, Object.values(marks.pages).flat()) };
  const { slide } = message;
  const before = marksOn(marks, slide);
  const put = (next: readonly SlideMark[], over = marks.over): CallMarks => {
    const { [slide]: _, ...others } = marks.pages;
    return { ...marks, over, pages: next.length > 0 ? { ...others, [slide]: next } : others };
  };
  if (message.t === 'clear') return put([], withAll(marks, before));
  if (message.t === 'erase') {
    const gone = new Set(message.ids);
    return put(
      before.filter(({ id }) => !gone.has(id)),
      marks.over.union(gone),
    );
  }
  const { id } = message.t === 'mark' ? message.mark : message;
  const known = before.find((mark) => mark.id === id);
  if (!known && before.length >= MOST_MARKS) return marks;
  const replace = (mark: SlideMark) =>
    known ? before.map((one) => (one === known ? mark : one)) : [...before, mark];
  if (message.t === 'mark') {
    const { mark } = message;
    return put(replace({ ...mark, pts: mark.pts.slice(0, MOST_NUMBERS) }), withAll(marks, [mark]));
  }
  if (marks.over.has(id)) return marks;
  const { color, width, alpha } = known ?? message;
  const pts = [...(known?.pts ?? []), ...message.pts].slice(0, MOST_NUMBERS);
  return put(replace({ id, color, width, alpha, pts }));
}

const withAll = ({ over }: CallMarks, marks: readonly SlideMark[]): ReadonlySet<string> =>
  over.union(new Set(marks.map(({ id }) => id)));

/** After every change of the state: another file has no marks yet, and whoever presents it is asked for theirs. */
export function followPresented(): void {
  const { presenting } = callStore.get().call ?? {};
  const file = presenting?.kind === 'file' ? (presenting.fileId ?? null) : null;
  if (file === callMarks.get().file) return;
  callMarks.set(blank(file));
  showLaser(null);
  askedPage.set(null);
  if (file) setTimeout(askForMarks);
}

/** Somebody else presents: their page answers with all that is drawn. */
export function askForMarks(): void {
  const { file } = callMarks.get();
  if (file && !ownFile()) send({ t: 'hello', f: file }, true);
}

/** The way to somebody's page has opened, perhaps not for the first time: what came before may have been lost. */
export function reached(identity: string): void {
  if (identity === callStore.get().call?.presenting?.by) askForMarks();
}

const encoder = new TextEncoder();

function send(message: CallMarkMessage, reliable: boolean, to?: readonly string[]): void {
  session.media?.sendData(encoder.encode(JSON.stringify(message)), { reliable, ...(to && { to }) });
}

export const canDraw = (): boolean => ownFile() !== null && session.media !== null;

let refused = '';

/** The presenter draws: for everybody, and on their own page too. */
export function mark(message: SlideInkMessage | { t: 'clear'; slide: number }, isReliable = true): void {
  const file = ownFile();
  if (!file) return;
  const whole: CallMarkMessage = { ...message, f: file.fileId };
  if (whole.t === 'laser') showLaser(whole);
  else {
    const before = callMarks.get();
    const id = whole.t === 'ink' ? whole.id : whole.t === 'mark' ? whole.mark.id : null;
    const isNew = id !== null && marksOn(before, message.slide).every((one) => one.id !== id);
    if (isNew && marksOn(before, message.slide).length >= MOST_MARKS) {
      if (id !== refused) change({ notice: PAGE_FULL });
      refused = id;
      return;
    }
    callMarks.set(applyMark(before, whole));
  }
  send(whole, isReliable);
}

function showLaser(at: { slide: number; x: number | null; y: number | null } | null): void {
  clearTimeout(hidingLaser);
  if (!at || at.x === null || at.y === null) {
    callLaser.set(null);
    return;
  }
  callLaser.set({ slide: at.slide, x: at.x, y: at.y });
  hidingLaser = setTimeout(() => callLaser.set(null), LASER_MS);
}

/** The rules bring the validator with them, so they come with the first message. */
const loadRules = async () => {
  const [{ callMarkMessageRule }, { applyRule }] = await Promise.all([
    // oxlint-disable-next-line no-restricted-imports -- on demand
    import('#shared/rules/marks.ts'),
    // oxlint-disable-next-line no-restricted-imports -- on demand
    import('#shared/rules/form.ts'),
  ]);
  return (given: unknown) => applyRule(callMarkMessageRule, given);
};
let rules: ReturnType<typeof loadRules> | undefined;

/** What others send. Whatever makes no sense, or is not the presenter's, is left out. */
export async function takeMark(from: string, bytes: Uint8Array): Promise<void> {
  if (bytes.length > MOST_BYTES) return;
  const check = await (rules ??= loadRules()).catch(() => {
    // The next message fetches them again.
    rules = undefined;
  });
  if (!check) return;
  let message: CallMarkMessage;
  try {
    const read = check(JSON.parse(new TextDecoder().decode(bytes)));
    if (!read.ok) return;
    message = read.value;
  } catch {
    return;
  }
  const { file, pages } = callMarks.get();
  if (message.f !== file) return;
  const sender = trackOwnerIdentity(from);
  if (ownFile()) {
    if (message.t === 'hello') tellAll(file, pages, from);
  } else if (sender === callStore.get().call?.presenting?.by) {
    if (message.t === 'laser') showLaser(message);
    else callMarks.set((marks) => applyMark(marks, message));
  }
}

function tellAll(f: string, pages: CallMarks['pages'], to: string): void {
  send({ t: 'reset', f }, true, [to]);
  // The names of an object's members that are numbers come in their order.
  for (const [slide, marks] of Object.entries(pages)) {
    for (const one of marks) send({ t: 'mark', f, slide: Number(slide), mark: one }, true, [to]);
  }
}
