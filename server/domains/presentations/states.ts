/**
 * What a presentation shows right now, for whoever follows without a room. A thousand pages may ask every two seconds, so the
 * answer is made and packed once, and not sent to those who have it.
 */
import { createHash } from 'node:crypto';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { nowInMs } from '#server/core/clock.ts';
import { get, run, sql, whenWritten } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { PresentationJoin, SibboPresence } from '#shared/records/presentations.ts';
import type { PresentationState } from '#shared/rules/presentations.ts';
import { PRESENTER_HEADER } from '#shared/vocabulary/presentations.ts';

type Ready = { etag: string; text: Buffer<ArrayBuffer>; packed: Promise<Buffer<ArrayBuffer>> };

const ready = new Map<string, Ready>();

/** Something beside the state has changed that is told with it. */
export const forgetReady = (presentationId: string): void => void ready.delete(presentationId);

const pack = promisify<Buffer, object, Buffer<ArrayBuffer>>(gzip);
/** It changes every few seconds: being fast counts for more than the last percent. */
const PACKING = { level: 1 };

/** Part of a write. */
export function keepState(presentationId: string, state: PresentationState): void {
  run(
    sql`insert into presentationStates (presentationId, state) values (${presentationId}, ${JSON.stringify(state)})
        on conflict do update set state = excluded.state`,
  );
  whenWritten(() => ready.delete(presentationId));
}

/** Part of a write: it is over. */
export function forgetState(presentationId: string): void {
  run(sql`delete from presentationStates where presentationId = ${presentationId}`);
  whenWritten(() => {
    ready.delete(presentationId);
    heard.delete(presentationId);
  });
}

export const OVER = 'This presentation has ended.';

type Row = { state: string; sibbo: SibboPresence | null };

function rowOf(presentationId: string): Row {
  const row = get<Row>(
    sql`select state, sibbo from presentationStates join presentations on presentations.id = presentationId
        where presentationId = ${presentationId}`,
  );
  // It may end while somebody comes.
  if (!row) throw notFound(OVER);
  return row;
}

export const stateOf = (presentationId: string): PresentationState =>
  JSON.parse(rowOf(presentationId).state) as PresentationState;

/** What whoever comes is shown first. */
export function firstSight(presentationId: string): Pick<PresentationJoin, 'state' | 'sibbo'> {
  const { state, sibbo } = rowOf(presentationId);
  return { state: JSON.parse(state) as PresentationState, ...(sibbo && { sibbo }) };
}

/** With what the assistant does, for those who have no room that tells them. */
function followedText(presentationId: string): string {
  const { state, sibbo } = rowOf(presentationId);
  return sibbo ? JSON.stringify({ ...(JSON.parse(state) as PresentationState), sibbo }) : state;
}

function readyState(presentationId: string): Ready {
  const known = ready.get(presentationId);
  if (known) return known;
  const text = Buffer.from(followedText(presentationId));
  const etag = `W/"${createHash('sha1').update(text).digest('base64url')}"`;
  const made = { etag, text, packed: pack(text, PACKING) };
  ready.set(presentationId, made);
  return made;
}

type Heard = { at: number; gap: number };

/** When each presenter's page last asked something, and how long after the time before. */
const heard = new Map<string, Heard>();

/** It asks every two seconds. */
const SILENT_AFTER_MS = 6000;

export function noteHeard(presentationId: string): void {
  const at = nowInMs();
  heard.set(presentationId, { at, gap: at - (heard.get(presentationId)?.at ?? at) });
}

/** Browsers let pages that nobody looks at ask once a minute, and nothing is wrong then. */
function isSilent(presentationId: string): boolean {
  const last = heard.get(presentationId);
  return last !== undefined && nowInMs() - last.at > Math.max(SILENT_AFTER_MS, 2 * last.gap);
}

export async function stateAnswer(presentationId: string, request: Request): Promise<Response> {
  const { etag, text, packed } = readyState(presentationId);
  const headers = {
    etag,
    'cache-control': 'no-cache',
    'content-type': 'application/json',
    vary: 'accept-encoding',
    ...(isSilent(presentationId) && { [PRESENTER_HEADER]: 'silent' }),
  };
  if (request.headers.get('if-none-match') === etag) return new Response(null, { status: 304, headers });
  if (!request.headers.get('accept-encoding')?.includes('gzip')) return new Response(text, { headers });
  return new Response(await packed, { headers: { ...headers, 'content-encoding': 'gzip' } });
}
