/**
 * The messages of this page that are on their way, and those that did not arrive. They belong to no screen: whoever
 * leaves a conversation finds them there again.
 *
 * Each keeps its client key for good, not in `sendOnce`: many are on their way at once, their words never change, and by the key each
 * finds its place in the list.
 */
import type { SentMessage } from '#shared/records/chat.ts';
import { conversationPath } from '#shared/vocabulary/paths.ts';
import { ApiError, isOthersTurn, shownMember } from '#web/foundation/api.ts';
import { askAgain, wasLost } from '#web/foundation/ask-again.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { newClientKey } from '#web/foundation/client-key.ts';
import { askBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { thisPage, unlessPageGoes, whenHeirOf } from '#web/foundation/device/page-life.ts';
import { askNavigate } from '#web/foundation/host.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { createStore } from '#web/foundation/store.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { markJustSent } from './just-sent.ts';
import { forgetMessage, keepMessage, keptMessages, onForgotten } from './kept-messages.ts';
import { insertSentMessage } from './loaded-messages.ts';
import { inSidebar } from './mark-read.ts';
import type { Outgoing, PendingMessage, WritingPlace } from './pending-message.ts';
import { messagesQuery, type NewMessage, postMessage, putDraft } from './queries.ts';
import { rememberConversation } from './recent-conversations.ts';

type Toast = ReturnType<typeof useToast>;

/** Without an answer after this time a message counts as not sent, though it may still arrive. */
export const SEND_TIMEOUT_MS = 20_000;

const LONGEST_FILES_MS = 20_000;

/** How often at least a line is tried that brought nothing through: browsers do not always know that it is back. */
const LONGEST_WAIT_MS = 10_000;

/** A file that is not there any more, too many messages, or no room for them. */
const TELLS_WHY = [422, 429, 507];

export class SendTimeoutError extends Error {
  override name = 'SendTimeoutError';
}

const pending = createStore<readonly PendingMessage[]>([]);
export const subscribePending = pending.subscribe;
export const allPending = pending.get;

const without = (clientKey: string) => (all: readonly PendingMessage[]) =>
  all.filter((message) => message.clientKey !== clientKey);

/** Sends messages one after the other; one that fails does not stop the next. Ends when all have ended, and never fails. */
export async function sendMessages(
  place: WritingPlace,
  messages: readonly Outgoing[],
  toast: Toast,
): Promise<void> {
  const began = messages.map((message): PendingMessage => {
    const at = new Date().toISOString();
    return { ...message, ...place, clientKey: newClientKey(), at, page: thisPage, failed: false };
  });
  for (const message of began) show(message);
  tryNow();
  await began.reduce((before, message) => deliverInTurn(message, toast, before), Promise.resolve());
}

/**
 * A message that the server refused moves to the end when it is tried again. One that waits for a line keeps its place, and
 * takes those along that wait with it.
 */
export function retryMessage(message: PendingMessage, toast: Toast): void {
  if (!message.waits) return sendAgain(message, toast);
  for (const one of pending.get()) {
    if (one.waits && one.conversationId === message.conversationId)
      replace({ ...one, failed: false, waits: false });
  }
  return tryNow();
}

function sendAgain(message: PendingMessage, toast: Toast): void {
  const again = { ...message, failed: false, waits: false };
  show(again);
  void deliverInTurn(again, toast);
}

export function discardMessage({ clientKey, batch, draftKey, ...place }: PendingMessage): void {
  forget(clientKey);
  // Others may wait behind it.
  tryNow();
  batch?.drop();
  // The server still has it as a draft, and would bring it back.
  if (draftKey) putDraft(place, { text: '', draftKey }).catch(() => {});
}

const restored = new Set<string>();

/**
 * Brings back what a person's earlier pages could not deliver. What another window has is left to it until that window is
 * gone: it alone has the files, and knows what becomes of them.
 */
export function restoreMessages(writerId: string, toast: Toast): void {
  if (restored.has(writerId)) return;
  if (restored.size === 0) onForgotten(forgetFailed);
  restored.add(writerId);
  for (const page of new Set(keptMessages(writerId).map((message) => message.page))) {
    if (page === undefined) takeOver(writerId, page, toast);
    else if (page !== thisPage) void inherit(writerId, page, toast);
  }
}

/** Whoever has gone to another organization meanwhile gets it when they are back. */
async function inherit(writerId: string, page: string, toast: Toast): Promise<void> {
  await whenHeirOf(page);
  await untilBack(writerId);
  takeOver(writerId, page, toast);
}

/**
 * What was on its way a moment ago goes on by itself, and so does what waits for a line. Of all else that has waited longer its
 * writer was not told yet.
 */
function takeOver(writerId: string, page: string | undefined, toast: Toast): void {
  // That page may have sent or begun others since.
  const kept = keptMessages(writerId).filter((message) => message.page === page);
  pending.set((all) => [...kept.map((message) => ({ ...message, failed: true, waits: false })), ...all]);
  for (const message of kept) {
    const { at, failed, waits = false, lostFiles = [] } = message;
    if (failed && !waits) continue;
    const goesOn = waits || Date.now() - Date.parse(at) < SEND_TIMEOUT_MS;
    if (goesOn && lostFiles.length === 0) sendAgain(message, toast);
    else {
      keepMessage({ ...message, failed: true, waits: false });
      if (!isShown(message)) tellOfFailure(message, toast);
    }
  }
}

function forgetFailed(clientKey: string): void {
  if (pending.get().some((message) => message.clientKey === clientKey && message.failed)) forget(clientKey);
}

function show(message: PendingMessage): void {
  keepMessage(message);
  // Whoever closes the page right after they sent something is asked to wait for it.
  askBeforeLeaving(message.clientKey, true, message.writerId);
  pending.set((all) => [...without(message.clientKey)(all), message]);
}

/** It has arrived, or nobody wants it any more. */
export function forget(clientKey: string): void {
  forgetMessage(clientKey);
  askBeforeLeaving(clientKey, false);
  pending.set(without(clientKey));
}

/** By conversation: ends when the next message may leave. */
const turns = new Map<string, Promise<unknown>>();

/**
 * In each conversation messages leave in the order in which they were written, also after they have waited for a line. Only files
 * that take long let those behind them pass. `after`: another message that goes first, whatever its files take.
 */
function deliverInTurn(message: PendingMessage, toast: Toast, after?: Promise<void>): Promise<void> {
  const { clientKey, conversationId, batch } = message;
  const turn = turns.get(conversationId);
  const ended = Promise.all([turn, after]).then(() => deliver(message, toast));
  const passing = batch
    ? [sleep(LONGEST_FILES_MS).then(() => (find(clientKey)?.waits ? ended : undefined))]
    : [];
  turns.set(
    conversationId,
    Promise.resolve(turn).then(() => Promise.race([ended, ...passing])),
  );
  return ended;
}

/** Ends once the page shows the writer, who may be at work in another organization. */
async function untilBack(writerId: string): Promise<void> {
  while (shownMember.get() !== writerId) {
    const changed = Promise.withResolvers<void>();
    const stop = shownMember.subscribe(changed.resolve);
    await changed.promise;
    stop();
  }
}

const find = (clientKey: string) => pending.get().find((message) => message.clientKey === clientKey);

/** False once its answer came late, somebody has discarded it, or the server has refused it. */
function isToBeSent(clientKey: string): boolean {
  const message = find(clientKey);
  return message !== undefined && (!message.failed || message.waits === true);
}

let hope = new AbortController();

/** Whatever waits for a line is tried at once. */
function tryNow(): void {
  hope.abort();
  hope = new AbortController();
}

/** `tries`: how many times in a row there was no line. */
async function deliver(message: PendingMessage, toast: Toast, tries = 0): Promise<void> {
  const { clientKey, conversationId, writerId } = message;
  await untilBack(writerId);
  if (!isToBeSent(clientKey)) return;
  const waiting = new AbortController();
  try {
    const body = await bodyOf(message);
    // No more once the time has run out: its writer may have discarded it by then.
    const until = tries > 0 ? 0 : Date.now() + SEND_TIMEOUT_MS / 2;
    // On a dead line, requests that nobody gives up keep the next ones from leaving the browser.
    const patience = tries > 0 ? SEND_TIMEOUT_MS : undefined;
    const answer = askAgain(() => postMessage(conversationId, body, patience), { until });
    // It counts however late it comes.
    answer.then(arrived, () => {});
    tellOfPeople(await Promise.race([answer, timeOut(waiting.signal)]), toast);
    const conversation = inSidebar({ id: conversationId });
    if (conversation) rememberConversation(conversation, writerId);
  } catch (error) {
    await unlessPageGoes();
    if (isOthersTurn(error) || shownMember.get() !== writerId) {
      // It goes by itself once they are back. The page may notice a moment later that they have gone.
      await untilNextTry(0);
      await deliver(message, toast);
      return;
    }
    // It is in the list already: only its answers got lost.
    if (!isToBeSent(clientKey)) return;
    if (error instanceof SendTimeoutError || wasLost(error)) {
      letWait(conversationId);
      if (tries === 0 && !isShown(message)) tellOfFailure(message, toast);
      await untilNextTry(tries, { longestMs: LONGEST_WAIT_MS, signal: hope.signal });
      await deliver(message, toast, tries + 1);
      return;
    }
    fail(clientKey);
    if (!isShown(message)) tellOfFailure(message, toast);
    // Whoever tries again at once should know why that may fail too.
    if (error instanceof ApiError && TELLS_WHY.includes(error.status)) toast(error.message, 'error');
  } finally {
    waiting.abort();
  }

  function arrived(sent: SentMessage) {
    markJustSent(sent.id);
    insertSentMessage(conversationId, sent);
    // Screens hear of the message a moment later, and its place must not be empty until then.
    setTimeout(() => {
      forget(clientKey);
      tryNow();
    });
  }
}

/** Without a line, whatever stands in the conversation waits with its first message. */
function letWait(conversationId: string): void {
  for (const message of pending.get()) {
    if (message.failed || message.conversationId !== conversationId) continue;
    replace({ ...message, failed: true, waits: true });
    askBeforeLeaving(message.clientKey, false);
  }
}

function replace(message: PendingMessage): void {
  keepMessage(message);
  pending.set((all) => all.map((one) => (one.clientKey === message.clientKey ? message : one)));
}

async function bodyOf(message: PendingMessage): Promise<NewMessage> {
  const {
    text,
    mentions = [],
    access,
    clientKey,
    parentId,
    quote,
    urgent,
    gif,
    crm,
    draftKey,
    knownDraft,
    batch,
  } = message;
  const [files, links] = await Promise.all([batch?.files() ?? [], batch?.links() ?? []]);
  return {
    text,
    mentions,
    clientKey,
    ...(access && { access }),
    ...(files.length > 0 && { fileIds: files.map(({ id }) => id) }),
    ...(links.length > 0 && { linkIds: links.map(({ id }) => id) }),
    ...(parentId && { parentId }),
    ...(quote && { quoteId: quote.id }),
    ...(urgent && { urgent }),
    ...(gif && { gif }),
    ...(crm && { crmCard: crm.token }),
    ...(draftKey && { draftKey, knownDraft }),
  };
}

const timeOut = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    const timer = setTimeout(() => reject(new SendTimeoutError()), SEND_TIMEOUT_MS);
    signal.addEventListener('abort', () => clearTimeout(timer));
  });

function fail(clientKey: string): void {
  const message = find(clientKey);
  if (!message) return;
  // The words can still go without the files that never will.
  const { rest, lost = [] } = message.batch?.withoutLost() ?? {};
  const lostFiles = [...(message.lostFiles ?? []), ...lost];
  replace({ ...message, failed: true, waits: false, batch: rest, lostFiles });
  askBeforeLeaving(clientKey, false);
}

/** The places whose messages are on the screen. */
const shownPlaces = new Set<ShownPlace>();
type ShownPlace = Pick<WritingPlace, 'conversationId' | 'parentId'>;

/** Returns what ends it. */
export function showPlace(place: ShownPlace, toast: Toast): () => void {
  shownPlaces.add(place);
  return () => {
    shownPlaces.delete(place);
    if (place.parentId === null || isShown(place)) return;
    // Nobody comes by a thread again, as they do by a conversation.
    const left = pending.get().findLast((message) => message.failed && isSamePlace(message, place));
    if (left && left.writerId === shownMember.get()) tellOfFailure(left, toast);
  };
}

const isSamePlace = (a: ShownPlace, b: ShownPlace) =>
  a.conversationId === b.conversationId && a.parentId === b.parentId;

const isShown = (place: ShownPlace) => [...shownPlaces].some((shown) => isSamePlace(shown, place));

/** Whoever has gone on to something else would not see it. */
function tellOfFailure({ conversationId, parentId, clientKey }: PendingMessage, toast: Toast): void {
  const { conversation } = appQueryCache.getQueryData(messagesQuery(conversationId).queryKey) ?? {};
  const path = conversationPath(
    conversation ?? { id: conversationId, kind: 'channel' },
    parentId ?? undefined,
  );
  const text = conversation
    ? translate('Your message in {conversation} was not sent.', {
        conversation: conversationTitle(conversation),
      })
    : translate('Your message was not sent.');
  toast(text, 'error', { label: translate('Show'), onClick: () => askNavigate(path) }, clientKey);
}

function tellOfPeople({ notInConversation, accessGiven }: SentMessage, toast: Toast): void {
  const [outside, informed] = [withCommas(notInConversation), withCommas(accessGiven)];
  if (notInConversation.length === 1)
    toast(translate('{name} is not in this conversation, so they were not told.', { name: outside }));
  else if (outside)
    toast(translate('{names} are not in this conversation, so they were not told.', { names: outside }));
  if (accessGiven.length === 1)
    toast(translate('{name} can now see this ticket and was told.', { name: informed }));
  else if (informed) toast(translate('{names} can now see this ticket and were told.', { names: informed }));
}
