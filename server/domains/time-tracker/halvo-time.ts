/** Halvo Time, as other products of the suite reach it. */
import type { z } from 'zod';
import { onLoopback, settings } from '#server/core/settings.ts';
import { answerInPlace, standInAddress } from '#server/outside/halvo-time/index.ts';
import { applyRule } from '#shared/rules/form.ts';

const isStandIn = () => settings.halvoTime.url === '' && onLoopback();

export const isOffered = () => settings.halvoTime.url !== '' || isStandIn();

/** `home`: the address under which the person's browser knows this server. */
export const consentPage = (home: string): string =>
  `${isStandIn() ? standInAddress(home) : settings.halvoTime.url}/connect`;

const PATIENCE_MS = 15_000;

export class TimeError extends Error {
  /** The status with which it refused; nothing where no answer came that can be read. */
  readonly status: number | undefined;

  constructor(status?: number, options?: ErrorOptions) {
    super(status ? `Halvo Time answered ${status}.` : 'Halvo Time did not answer.', options);
    this.status = status;
  }
}

type Asked = { method?: 'GET' | 'POST'; key?: string; body?: object };

/** Fails with a `TimeError`. */
export async function askHalvoTime<Value>(
  path: string,
  rule: z.ZodType<Value>,
  { method = 'GET', key, body }: Asked,
): Promise<Value> {
  const base = isStandIn() ? standInAddress(settings.url || 'http://localhost') : settings.halvoTime.url;
  const request = new Request(`${base}/api${path}`, {
    method,
    headers: { 'content-type': 'application/json', ...(key && { authorization: `Bearer ${key}` }) },
    body: body ? JSON.stringify(body) : null,
    signal: AbortSignal.timeout(PATIENCE_MS),
    redirect: 'error',
  });
  let answer: Response;
  let told: unknown;
  try {
    answer = await (isStandIn() ? answerInPlace(request) : fetch(request));
    told = answer.ok ? await answer.json() : undefined;
  } catch (cause) {
    throw new TimeError(undefined, { cause });
  }
  // Its own trouble says nothing about what was asked.
  if (!answer.ok)
    throw new TimeError(answer.status >= 500 || answer.status === 429 ? undefined : answer.status);
  const read = applyRule(rule, told);
  if (!read.ok) throw new TimeError(undefined, { cause: read.failures[0] });
  return read.value;
}
