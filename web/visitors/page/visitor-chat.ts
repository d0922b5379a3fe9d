/**
 * A visitor's chat. What they send stands in the chat at once and goes in its order, as often as it takes; the first words
 * begin the chat. The device keeps what has not arrived, so that the website's next page goes on with it. Like messages of team chat, each has one key for good, by which it finds its place.
 */

import type { PersonChatMessage, StartedVisitorChat, VisitorPage } from '#shared/records/live-chat.ts';
import type { StartVisitorChat, VisitorProof } from '#shared/rules/live-chat-visitors.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { frameStorage } from '#web/foundation/device/frame-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { createStore, type Store } from '#web/foundation/store.ts';
import { HelpError, helpJson } from '../public/help-fetch.ts';
import { followPersonChat, sendPersonChat } from '../public/person-chat.ts';
import { tellWebsite } from '../public/tell-website.ts';
import { solvePuzzle } from './puzzle.ts';

/** What the visitor filled in before the chat. */
export type Details = { name: string; email: string; answers: Record<string, string | boolean> };

/** `problem`: why it has not arrived; `isRefused`: it never will. */
export type Unsent = {
  clientKey: string;
  text: string;
  file?: File;
  problem?: string;
  isRefused?: boolean;
};

export type VisitorChat = {
  /** `closed`: there is no chat for this visitor; `lost`: it could not be loaded; `ended`: it is gone. */
  phase: 'loading' | 'closed' | 'lost' | 'start' | 'chat' | 'ended';
  page: VisitorPage | null;
  messages: readonly PersonChatMessage[];
  unsent: readonly Unsent[];
  text: string;
  details: Details;
  /** Of the field that the server does not take, with its message. */
  refused: { path: string; message: string } | null;
};

type Kept = Pick<VisitorChat, 'text' | 'details' | 'unsent'> & { proof: VisitorProof | null };

const NO_DETAILS: Details = { name: '', email: '', answers: {} };
const RETRY_MS = 5000;
const UPLOAD_PATIENCE_MS = 10 * 60_000;

export type VisitorChatActions = ReturnType<typeof openVisitorChat>;

/** `website`: the address of the page that holds this one. */
export function openVisitorChat(widget: string, website: string | undefined) {
  const keyName = `halvovarno-lc:${widget}`;
  const draftName = `${keyName}:draft`;
  const kept = keptRecord<Kept>(frameStorage.get(draftName));
  const store: Store<VisitorChat> = createStore<VisitorChat>({
    phase: 'loading',
    page: null,
    messages: [],
    unsent: kept.unsent ?? [],
    text: kept.text ?? '',
    details: { ...NO_DETAILS, ...kept.details },
    refused: null,
  });
  const change = (part: Partial<VisitorChat>) => store.set((chat) => ({ ...chat, ...part }));
  let token = frameStorage.get(keyName);
  let proof = kept.proof ?? null;
  let solving: Promise<VisitorProof> | undefined;
  let following: AbortController | undefined;
  /** Whether words, and whether files, are on their way. */
  const underway = { words: false, files: false };

  store.subscribe(() => {
    keepDraft();
    tellOfChat();
  });
  function keepDraft(): void {
    const { text, details, unsent } = store.get();
    // Files cannot be kept: whoever leaves while one goes has to choose it again.
    const texts = unsent.flatMap(({ clientKey, text, file }) => (file ? [] : [{ clientKey, text }]));
    const isEmpty =
      text === '' && texts.length === 0 && JSON.stringify(details) === JSON.stringify(NO_DETAILS);
    const draft: Kept = { text, details, unsent: texts, proof: texts.length > 0 ? proof : null };
    if (isEmpty) frameStorage.remove(draftName);
    else frameStorage.set(draftName, JSON.stringify(draft));
  }

  let isToldOf: boolean | undefined;
  /** The website's next pages keep the bubble for whoever has a chat, also once there is none for others. */
  function tellOfChat(): void {
    const { phase, unsent } = store.get();
    const isBegun = phase !== 'closed' && (token !== null || unsent.some(({ file }) => !file));
    if (isBegun === isToldOf) return;
    isToldOf = isBegun;
    tellWebsite(isBegun ? 'begun' : 'ended');
  }

  /** Those who have a chat get it also once the team has switched the chat off for new visitors. */
  const readPage = () => helpJson<VisitorPage>(`/api/lc/w/${widget}`, { token: token ?? undefined });

  async function load(): Promise<void> {
    change({ phase: 'loading' });
    try {
      const page = await readPage().catch(async (error: unknown) => {
        const first = store.get().unsent.find(({ file }) => !file);
        if (statusOf(error) !== 404 || token !== null || !proof || !first) throw error;
        // There is no chat for new visitors. These words may have begun one before, and only the answer was lost.
        await send(first);
        return readPage();
      });
      const isBegun = token !== null || store.get().unsent.length > 0;
      change({ page, phase: isBegun ? 'chat' : 'start' });
      if (token !== null) follow(token);
      deliver();
    } catch (error) {
      change({ phase: statusOf(error) === 404 ? 'closed' : 'lost' });
    }
  }

  function follow(key: string): void {
    following?.abort();
    following = new AbortController();
    let isFirst = true;
    const { signal } = following;
    const onMessages = (messages: PersonChatMessage[]) => {
      arrived(messages);
      // The website shows a dot while the chat is closed.
      if (!isFirst && messages.some(({ from }) => from !== 'visitor')) tellWebsite('unread');
      isFirst = false;
    };
    void followPersonChat(key, { signal, onMessages, onGone: end });
  }

  /** Each message once, wherever it came from first. */
  function arrived(messages: readonly PersonChatMessage[]): void {
    if (messages.length === 0) return;
    store.set((chat) => {
      const known = new Map([...chat.messages, ...messages].map((message) => [message.id, message]));
      const keys = messages.map(({ clientKey }) => clientKey);
      return {
        ...chat,
        // Some visitors' browsers do not have `toSorted`.
        // oxlint-disable-next-line unicorn/no-array-sort
        messages: [...known.values()].sort((one, other) => (one.at < other.at ? -1 : 1)),
        unsent: chat.unsent.filter(({ clientKey }) => !keys.includes(clientKey)),
      };
    });
  }

  /** Its ticket was erased, or it grew too long. What has not arrived is there for a new chat. */
  function end(): void {
    following?.abort();
    following = undefined;
    // Another tab may have begun the next one.
    if (frameStorage.get(keyName) === token) frameStorage.remove(keyName);
    token = null;
    proof = null;
    store.set((chat) => ({ ...chat, phase: 'ended', ...withWordsBack(chat) }));
  }

  const changeUnsent = (key: string, part: Partial<Unsent>) =>
    store.set((chat) => ({
      ...chat,
      unsent: chat.unsent.map((one) => (one.clientKey === key ? { ...one, ...part } : one)),
    }));

  /** Words never wait for a photo, which can take minutes. */
  function deliver(): void {
    void deliverAll('words');
    void deliverAll('files');
  }

  async function deliverAll(what: 'words' | 'files'): Promise<void> {
    if (underway[what]) return;
    underway[what] = true;
    for (;;) {
      const next = store
        .get()
        .unsent.find(({ file, isRefused }) => !isRefused && !file === (what === 'words'));
      // A chat begins with words.
      if (!next || (next.file && token === null)) break;
      const before = token;
      try {
        await send(next);
      } catch (error) {
        // It has begun or ended meanwhile.
        if (token !== before) continue;
        if (token !== null && statusOf(error) === 404) {
          end();
          break;
        }
        if (isFinal(error) && token === null) {
          backToStart(error);
          break;
        }
        const problem = error instanceof Error ? error.message : '';
        changeUnsent(next.clientKey, { problem, isRefused: isFinal(error) });
        if (!isFinal(error)) await untilNextTry(0, { firstMs: RETRY_MS });
      }
    }
    underway[what] = false;
  }

  async function send({ clientKey, text, file }: Unsent): Promise<void> {
    // Another tab may have begun it.
    token ??= frameStorage.get(keyName);
    if (token !== null && !following) follow(token);
    if (token === null) {
      const answer = await begin(text);
      token = answer.token;
      proof = null;
      frameStorage.set(keyName, token);
      // The first words have no key of their own: they came with the chat.
      store.set((chat) => ({
        ...chat,
        details: NO_DETAILS,
        unsent: chat.unsent.filter((one) => one.clientKey !== clientKey),
      }));
      arrived(answer.messages);
      follow(token);
      deliver();
    } else if (file) {
      arrived([await sendFile(token, file, clientKey)]);
    } else {
      arrived([await sendPersonChat(token, text, clientKey)]);
    }
  }

  function solve(): Promise<VisitorProof> {
    solving ??= solvePuzzle(widget).catch((error: unknown) => {
      // The next attempt asks for another one.
      solving = undefined;
      throw error;
    });
    return solving;
  }

  /** The same answer to the same puzzle leads to the same chat, however often it is sent. */
  async function begin(text: string, isSecondTry = false): Promise<StartedVisitorChat> {
    proof ??= await solve();
    keepDraft();
    const { details, page } = store.get();
    // What they typed while it was still asked for could be refused, and they would not see where.
    const email = page?.askEmail === 'off' ? '' : details.email;
    const json: StartVisitorChat = { ...details, email, text, page: website, proof };
    try {
      return await helpJson<StartedVisitorChat>(`/api/lc/w/${widget}/chats`, { method: 'POST', json });
    } catch (error) {
      const isStale = error instanceof HelpError && error.details[0]?.path === 'proof';
      if (!isStale || isSecondTry) throw error;
      // It was solved too long ago.
      solving = undefined;
      proof = null;
      return await begin(text, true);
    } finally {
      // Each counts once.
      solving = undefined;
    }
  }

  function backToStart({ details, message }: HelpError): void {
    // It leads to the words with which it was sent, and those can change now.
    proof = null;
    store.set((chat) => ({
      ...chat,
      phase: 'start',
      ...withWordsBack(chat),
      refused: { path: details[0]?.path ?? '', message },
    }));
    // The team may ask for something else than when this page was loaded.
    readPage().then(
      (page) => change({ page }),
      () => {},
    );
  }

  return {
    store,
    load,
    /** Somebody is about to write. */
    prepare: () => {
      if (token === null && !proof) solve().catch(() => {});
    },
    write: (text: string) => change({ text }),
    fillIn: (details: Partial<Details>) =>
      store.set((chat) => ({ ...chat, details: { ...chat.details, ...details }, refused: null })),
    say: (words: string) => {
      const text = words.trim();
      if (!text) return;
      store.set((chat) => ({
        ...chat,
        phase: 'chat',
        refused: null,
        text: words === chat.text ? '' : chat.text,
        unsent: [...chat.unsent, { clientKey: newClientKey(), text }],
      }));
      deliver();
    },
    sendFiles: (files: readonly File[]) => {
      const more = files.map((file) => ({ clientKey: newClientKey(), text: '', file }));
      store.set((chat) => ({ ...chat, unsent: [...chat.unsent, ...more] }));
      deliver();
    },
    /** Takes back what was refused. Its words can be changed then. */
    takeBack: (key: string) =>
      store.set((chat) => {
        const refused = chat.unsent.filter(({ clientKey }) => clientKey === key);
        return {
          ...chat,
          unsent: chat.unsent.filter((one) => !refused.includes(one)),
          text: joined(refused, chat.text),
        };
      }),
    startAgain: () => change({ phase: 'start', messages: [] }),
    /** For pictures and files in the chat, which ask with it. */
    chatToken: () => token ?? '',
  };
}

const joined = (unsent: readonly Unsent[], text: string): string =>
  [...unsent.map((one) => one.text), text].filter(Boolean).join('\n');

/** Words that have not arrived come back to the text box. Files wait until a chat has begun. */
const withWordsBack = ({ unsent, text }: VisitorChat): Pick<VisitorChat, 'unsent' | 'text'> => ({
  unsent: unsent.filter(({ file }) => file),
  text: joined(unsent, text),
});

async function sendFile(token: string, file: File, clientKey: string): Promise<PersonChatMessage> {
  const { message } = await helpJson<{ message: PersonChatMessage }>('/api/lc/chat/files', {
    method: 'POST',
    token,
    body: file,
    headers: {
      'Content-Type': 'application/octet-stream',
      'X-File-Name': encodeURIComponent(file.name),
      'X-Varno-Client-Key': clientKey,
    },
    patience: UPLOAD_PATIENCE_MS,
  });
  return message;
}

const statusOf = (error: unknown): number => (error instanceof HelpError ? error.status : 0);

/** The server has understood and says no. Too many at once, or a line that was down, passes. */
const isFinal = (error: unknown): error is HelpError => {
  const status = statusOf(error);
  return status >= 400 && status < 500 && ![408, 409, 429].includes(status);
};
