/** The one way to the CRM. `#shared/rules/crm-exchange.ts` tells what there is to ask. */
import { createReadStream } from 'node:fs';
import { Readable } from 'node:stream';
import type { z } from 'zod';
import { askOutside, Unreachable } from '#server/core/outside.ts';
import { Refusal } from '#server/core/refusal.ts';
import { unseal } from '#server/core/secrets.ts';
import { answerInPlace, isStandIn } from '#server/outside/halvo-crm/answering.ts';
import { CRM_REFUSALS } from '#shared/rules/crm-exchange.ts';
import { applyRule } from '#shared/rules/form.ts';
import { CRM_API } from '#shared/vocabulary/crm.ts';
import { isSilent, type LinkRow, noteAnswer, noteWorking } from './link.ts';

const PATIENCE_MS = 8000;
/** For documents. */
const LONG_PATIENCE_MS = 100_000;
const MB = 1024 * 1024;
const MOST_BYTES = { answer: 2 * MB, document: 50 * MB };

type Question<Answer> = {
  query?: Readonly<Record<string, string>>;
  body?: unknown;
  /** In place of a body: the path of a file, and what is told of it. */
  file?: { path: string; headers: Readonly<Record<string, string>> };
  /** What is made twice under the same key is made once. */
  onceAs?: string;
  answer?: z.ZodType<Answer>;
  /** Also while the CRM rests: what a person wants done, and what can wait, is worth the time. */
  insists?: boolean;
};

/** Who asks: a link that is kept, or one that is about to be. */
export type Asker = { url: string; key: string };

const SILENT = 'Halvo CRM did not answer just now. Try again in a minute.';
const NOT_ACCEPTED =
  'Halvo CRM does not accept the connection key any more. Make a new one there and paste it here.';

/** It has done nothing, and will once it has another key. */
const keyless = () =>
  new Refusal(502, 'unavailable', 'The connection to Halvo CRM does not work at the moment.');
const silence = () => new Refusal(503, 'crm_unreachable', SILENT);

export const isUnreachable = (error: unknown): boolean =>
  error instanceof Refusal && error.code === 'crm_unreachable';

/** Whatever the CRM refuses is thrown as a `Refusal` with its own words. */
export async function askCrm<Answer = void>(
  link: LinkRow,
  method: 'GET' | 'POST' | 'PUT' | 'DELETE',
  path: string,
  question: Question<Answer> = {},
): Promise<Answer> {
  const response = await reach(link, method, path, question);
  return readAnswer(response, question.answer);
}

/** The `send` of an `outgoingKind` for the CRM: what it will never take is given up, and not tried for ever. */
export async function unlessRefused(work: () => Promise<void>): Promise<number | undefined> {
  try {
    await work();
    return 200;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    if (error.status < 500 && error.status !== 429) return undefined;
    // Nothing for the log: its page tells why the link does not work.
    throw new Unreachable(error.message);
  }
}

/** The bytes of a document there. */
export async function fetchFromCrm(
  link: LinkRow,
  path: string,
  query: Readonly<Record<string, string>>,
): Promise<Uint8Array> {
  const response = await reach(link, 'GET', path, { query, insists: true }, MOST_BYTES.document);
  await needOk(response);
  return new Uint8Array(await response.arrayBuffer());
}

async function reach(
  link: LinkRow,
  method: string,
  path: string,
  question: Question<unknown>,
  mostBytes = MOST_BYTES.answer,
): Promise<Response> {
  if (!question.insists && isSilent(link)) throw silence();
  const key = unseal(link.sealedKey);
  if (key === undefined) {
    noteWorking(link, 'The connection key can no longer be read. Paste a new one.');
    throw keyless();
  }
  const response = await send({ url: link.url, key }, method, path, question, mostBytes).catch(
    () => undefined,
  );
  // One document may be too large, or take too long, while all else is answered.
  const isDocument = question.file !== undefined || mostBytes > MOST_BYTES.answer;
  if (response || !isDocument) noteAnswer(link, response !== undefined);
  // It stumbles over this, and answers others: nobody else has to do without.
  if (!response || response.status >= 500) throw silence();
  if (response.status === 401) {
    noteWorking(link, NOT_ACCEPTED);
    throw keyless();
  }
  noteWorking(link, null);
  return response;
}

/** Fails when no answer comes. */
export async function send(
  { url, key }: Asker,
  method: string,
  path: string,
  { query = {}, body, file, onceAs }: Question<unknown>,
  mostBytes = MOST_BYTES.answer,
): Promise<Response> {
  const address = new URL(`${CRM_API}/${path}`, url);
  for (const [name, value] of Object.entries(query)) address.searchParams.set(name, value);
  const headers = {
    authorization: `Bearer ${key}`,
    accept: 'application/json',
    ...(body !== undefined && { 'content-type': 'application/json' }),
    ...(onceAs && { 'idempotency-key': onceAs }),
    ...file?.headers,
  };
  const content = file ? createReadStream(file.path) : body === undefined ? undefined : JSON.stringify(body);
  const patienceMs = file || mostBytes > MOST_BYTES.answer ? LONG_PATIENCE_MS : PATIENCE_MS;
  if (isStandIn(address.origin)) {
    const given = content instanceof Readable ? (Readable.toWeb(content) as ReadableStream) : content;
    return answerInPlace(
      new Request(address, { method, headers, ...(given && { body: given, duplex: 'half' }) }),
    );
  }
  return askOutside(address.href, {
    method,
    headers,
    ...(content && { body: content }),
    patienceMs,
    mostBytes,
  });
}

export async function readAnswer<Answer>(response: Response, rule?: z.ZodType<Answer>): Promise<Answer> {
  await needOk(response);
  if (!rule) return undefined as Answer;
  const given: unknown = await response.json().catch(() => undefined);
  const answer = applyRule(rule, given);
  if (answer.ok) return answer.value;
  console.error(
    `Halvo CRM answered what this server does not understand. ${JSON.stringify(answer.failures)}`,
  );
  throw new Refusal(502, 'crm_unreadable', 'Halvo CRM answered something that Halvo Varno could not read.');
}

const PASSED_ON = [403, 404, 409, 413, 422, 429];

/** A refusal of the CRM is shown in its own words, where it has any. */
async function needOk(response: Response): Promise<void> {
  if (response.ok) return;
  const given = (await response.json().catch(() => null)) as {
    error?: { code?: unknown; message?: unknown };
  } | null;
  const words = given?.error?.message;
  const named = CRM_REFUSALS.find((one) => one === given?.error?.code) ?? 'crm_refused';
  // Asked too often, it has done nothing, and will later.
  const code = response.status === 429 ? 'unavailable' : named;
  const message =
    typeof words === 'string' && words.trim() !== '' ? words.slice(0, 300) : 'Halvo CRM refused that.';
  throw new Refusal(PASSED_ON.includes(response.status) ? response.status : 502, code, message);
}
