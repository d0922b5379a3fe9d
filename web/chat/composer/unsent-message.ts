/**
 * What somebody writes in one place of team chat and has not sent yet. It lives on the device, not in the box: it
 * outlives the page, and every window shows the same. `drafts.ts` takes it to the person's other devices.
 */
import type { FileInfo } from '#shared/records/files.ts';
import { taggedIn } from '#shared/vocabulary/chat-messages.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import type { MentionPerson } from '#web/foundation/compose/mentions.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import type { Store } from '#web/foundation/store.ts';
import type { AttachedRecord, GivenAccess, WritingPlace } from '../data/pending-message.ts';

export type UnsentMessage = {
  text: string;
  /** The people who were picked for it. Some of their names may be gone from the text. */
  tagged: readonly MentionPerson[];
  /** Which of them are let in to the ticket that is discussed, or to its whole mailbox, by membership id. */
  access: Readonly<Record<string, GivenAccess['choice']>>;
  urgent: boolean;
  /** Those that the server has. They stay on this device, too. */
  files: readonly FileInfo[];
  /** Stays as long as the text does, on this device. */
  crm?: AttachedRecord;
  /** Names this one text from its first letter until it is sent; empty as long as there is none. */
  draftKey: string;
  /** The text as the server keeps it. */
  saved: string;
};

export const NOTHING: UnsentMessage = {
  text: '',
  tagged: [],
  access: {},
  urgent: false,
  files: [],
  draftKey: '',
  saved: '',
};

export type UnsentStore = Store<UnsentMessage>;

export const placeKey = ({ writerId, conversationId, parentId }: WritingPlace): string =>
  ['chat', writerId, conversationId, parentId ?? ''].join('.');

export const unsentMessage = (place: WritingPlace): UnsentStore => unsentStore(placeKey(place), NOTHING);

export function writeText(store: UnsentStore, text: string): void {
  store.set((old) => ({ ...old, text, draftKey: old.draftKey || newClientKey() }));
}

export function tagPerson(store: UnsentStore, { membershipId, name }: MentionPerson): void {
  store.set((old) => ({
    ...old,
    tagged: [...old.tagged.filter((one) => one.membershipId !== membershipId), { membershipId, name }],
  }));
}

export function untagPerson(store: UnsentStore, membershipId: string): void {
  store.set((old) => {
    const { [membershipId]: _, ...access } = old.access;
    return { ...old, access, tagged: old.tagged.filter((one) => one.membershipId !== membershipId) };
  });
}

export function giveAccess(store: UnsentStore, membershipId: string, choice: GivenAccess['choice']): void {
  store.set((old) => ({ ...old, access: { ...old.access, [membershipId]: choice } }));
}

/** Something goes with it that stands in no tray of files. */
export const hasRecord = ({ crm }: UnsentMessage): boolean => crm !== undefined;

export function withoutRecord(message: UnsentMessage): UnsentMessage {
  const { crm: _, ...others } = message;
  return others;
}

/** Empty, but for what another device does not know of. */
export const withoutText = ({ urgent, files, crm }: UnsentMessage): UnsentMessage => ({
  ...NOTHING,
  urgent,
  files,
  ...(crm && { crm }),
});

/** Takes the words for something else than a message, as if their writer had deleted them. */
export function emptyBox(store: UnsentStore): UnsentMessage {
  const written = store.get();
  store.set((old) => ({ ...old, text: '', tagged: [], access: {} }));
  return written;
}

/** Puts them back, unless something else stands there by now. */
export function giveBack(store: UnsentStore, { text, tagged, access }: UnsentMessage): boolean {
  if (store.get().text !== '') return false;
  store.set((old) => ({ ...old, text, tagged, access, draftKey: old.draftKey || newClientKey() }));
  return true;
}

/**
 * The texts that this browser has sent lately, known to all its windows. One of them may still hold such a text, or be about
 * to write it back, since it hears a little later that it has gone.
 */
const gone = unsentStore('gone', { draftKeys: [] as readonly string[] });
const MOST_REMEMBERED = 100;

export const hasGone = (draftKey: string): boolean => gone.get().draftKeys.includes(draftKey);

/** Empties the box. What is typed next is another text, under another key. */
export function takeMessage(store: UnsentStore): void {
  const { draftKey } = store.get();
  if (draftKey)
    gone.set(({ draftKeys }) => ({ draftKeys: [...draftKeys, draftKey].slice(-MOST_REMEMBERED) }));
  store.set(NOTHING);
}

/** Keeps texts that have gone out of the box, however they come back to it. Returns what ends it. */
export function keepOutGone(store: UnsentStore): () => void {
  const look = () => {
    if (hasGone(store.get().draftKey)) store.set(NOTHING);
  };
  look();
  const stops = [store.subscribe(look), gone.subscribe(look)];
  return () => {
    for (const stop of stops) stop();
  };
}

/** Membership ids of the people whom the text tags: those who were picked for it, and those of `known` whose whole name it has. */
export function mentionsOf(
  { text, tagged }: Pick<UnsentMessage, 'text' | 'tagged'>,
  known: readonly MentionPerson[] = [],
): string[] {
  const picked = new Set(tagged.map(({ name }) => name));
  const others = known.filter(({ name }) => !picked.has(name));
  return taggedIn(text, [...tagged, ...others]).map(({ membershipId }) => membershipId);
}

/** What those whom the text still tags are let in to. */
export const accessOf = (message: UnsentMessage): GivenAccess[] =>
  mentionsOf(message).flatMap((membershipId) => {
    const choice = message.access[membershipId];
    return choice ? { membershipId, choice } : [];
  });
