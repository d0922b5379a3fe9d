/**
 * The uploads of this page. They belong to no screen: a message can be sent and its composer left behind while its
 * files are still on their way.
 */
import type { FileInfo, TempLink } from '#shared/records/files.ts';
import { ApiError, isOthersTurn, shownMember } from '#web/foundation/api.ts';
import { onComeBack } from '#web/foundation/come-back.ts';
import { askBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { createStore } from '#web/foundation/store.ts';
import { errorText, UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { cancelArrival } from '../queries.ts';
import { mayPass } from './insist.ts';

/** One upload as screens see it. Every change makes a new record. */
export type UploadEntry = {
  key: string;
  name: string;
  size: number;
  /** `preparing`: the server holds nothing of it yet. */
  state: 'preparing' | 'uploading' | 'ready' | 'failed';
  /** Bytes that the server holds. */
  received: number;
  /** The stored file or the link, once messages can carry it. */
  dto?: FileInfo;
  link?: TempLink;
  /** A small picture of it, as a `data:` address. */
  preview?: string;
  error?: string;
  /** What the error was. */
  failure?: unknown;
  canRetry: boolean;
  /** The person stopped it. */
  stopped: boolean;
};

type News = Partial<Pick<UploadEntry, 'received' | 'dto' | 'link' | 'preview'>>;

/**
 * A way for one file to reach the server. It ends with the stored file or the link, and may `tell` of it before that.
 * Called again after a failure, it goes on from where it was.
 */
export type Road = (tell: (news: News) => void, signal: AbortSignal) => Promise<News>;

const uploads = createStore<ReadonlyMap<string, UploadEntry>>(new Map());
type Job = {
  road: Road;
  running: AbortController;
  /** As `shownMember` named them: it goes to no other organization, and waits here until they are back in its own. */
  whose: string | undefined;
};
const jobs = new Map<string, Job>();
let started = 0;

export const subscribeUploads = uploads.subscribe;
export const getUpload = (key: string): UploadEntry | undefined => uploads.get().get(key);
const allUploads = () => [...uploads.get().values()];
export const findFileUpload = (fileId: string) => allUploads().find(({ dto }) => dto?.id === fileId);
export const findLinkUpload = (linkId: string) => allUploads().find(({ link }) => link?.id === linkId);

const isActive = ({ state }: UploadEntry) => state === 'preparing' || state === 'uploading';

/** How far all running uploads are together. */
export function uploadProgressSummary(): { active: number; percent: number } {
  const active = allUploads().filter(isActive);
  const sum = (field: 'received' | 'size') => active.reduce((total, upload) => total + upload[field], 0);
  return { active: active.length, percent: Math.floor((100 * sum('received')) / sum('size')) || 0 };
}

/** Returns the upload's key. */
export function startUpload({ name, size }: File, road: Road, whose = shownMember.get()): string {
  started += 1;
  const key = `up-${started}`;
  if (started === 1) {
    onComeBack(goOn);
    uploads.subscribe(tellWhatIsAtStake);
    shownMember.subscribe(followMember);
    addEventListener('pagehide', giveUpWithPage);
  }
  uploads.set((others) =>
    new Map(others).set(key, {
      key,
      name,
      size,
      state: 'preparing',
      received: 0,
      canRetry: false,
      stopped: false,
    }),
  );
  void run(key, road, whose);
  return key;
}

export function retryUpload(key: string): void {
  const job = jobs.get(key);
  const entry = getUpload(key);
  if (!job || !entry?.canRetry || isElsewhere(job)) return;
  change(key, { state: 'preparing', error: undefined, canRetry: false, stopped: false });
  void run(key, job.road, job.whose);
}

/** What the person has stopped waits for them. */
function goOn(): void {
  for (const { key, stopped } of allUploads()) if (!stopped) retryUpload(key);
}

/** The person may go on with it later. */
export function stopUpload(key: string): void {
  jobs.get(key)?.running.abort(new UserError(translate('Sending stopped.')));
}

/** Its person works in another organization now, perhaps by what they did in another window. */
const ownerIsAway = () => new ApiError(401, 'other_member', translate('Sending stopped.'));

const isElsewhere = ({ whose }: Job) => whose !== shownMember.get();
const isWaiting = ({ state, failure }: UploadEntry) => state === 'failed' && isOthersTurn(failure);

function followMember(): void {
  for (const job of jobs.values()) if (isElsewhere(job)) job.running.abort(ownerIsAway());
  goOn();
}

function tellWhatIsAtStake(): void {
  for (const [key, { whose }] of jobs) {
    const entry = getUpload(key);
    askBeforeLeaving(key, entry !== undefined && (isActive(entry) || isWaiting(entry)), whose);
  }
}

/** Nobody wants it any more. Also forgets a finished one. */
export function cancelUpload(key: string): void {
  const entry = getUpload(key);
  if (entry) giveUp(entry);
  jobs.get(key)?.running.abort();
  uploads.set((all) => new Map([...all].filter(([other]) => other !== key)));
  jobs.delete(key);
}

async function run(key: string, road: Road, whose: Job['whose']): Promise<void> {
  const running = new AbortController();
  const { signal } = running;
  const job = { road, running, whose };
  jobs.set(key, job);
  tellWhatIsAtStake();
  if (isElsewhere(job)) running.abort(ownerIsAway());
  try {
    signal.throwIfAborted();
    const done = await road((news) => change(key, news), signal);
    change(key, { ...done, state: 'ready', received: getUpload(key)?.size });
    // With it goes the local file.
    jobs.delete(key);
  } catch (failure) {
    const reason: unknown = signal.aborted ? signal.reason : failure;
    const isAway = isOthersTurn(reason);
    const error = isAway ? ownerIsAway() : reason;
    const canRetry = signal.aborted || isAway || (error instanceof ApiError && mayPass(error));
    const entry = getUpload(key);
    if (entry && !canRetry) giveUp(entry);
    change(key, {
      state: 'failed',
      error: errorText(error),
      failure: error,
      canRetry,
      stopped: signal.aborted && !isAway,
    });
    // They were back before its last piece had ended.
    if (signal.aborted && isAway) retryUpload(key);
  }
}

/** Readers of a message that has gone with it are told at once that it will not come. */
function giveUp({ state, dto, link }: UploadEntry, options?: { keepalive: boolean }): void {
  if (state === 'ready') return;
  if (dto) cancelArrival('file-arrivals', dto.id, options).catch(() => {});
  if (link) cancelArrival('temp-links', link.id, options).catch(() => {});
}

/** News of a cancelled upload change nothing. */
function change(key: string, news: Partial<UploadEntry>): void {
  const entry = getUpload(key);
  if (!entry) return;
  const next = { ...entry, ...news };
  if (isActive(next)) next.state = next.dto || next.link ? 'uploading' : 'preparing';
  uploads.set((all) => new Map(all).set(key, next));
}

/** The files go with the page, unless the browser keeps it. */
function giveUpWithPage({ persisted }: PageTransitionEvent): void {
  if (!persisted) for (const entry of allUploads()) giveUp(entry, { keepalive: true });
}
