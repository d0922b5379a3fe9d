/**
 * Engines at home answer one question at a time, and those of companies so many. What somebody pressed goes first; what merely might be
 * useful goes last, and makes way.
 */
import { settings } from '#server/core/settings.ts';

/** `pressed`: somebody waits. `offered`: nobody asked for it. `later`: nobody waits. */
export type Urgency = 'pressed' | 'offered' | 'later';
const ORDER: readonly Urgency[] = ['pressed', 'offered', 'later'];

type Question = { urgency: Urgency; stopping: AbortController; begin: () => void };

const waiting: Question[] = [];
const asked = new Set<Question>();

/** Sends a question when it has a place. `signal` of `send` tells when it is not wanted any more. */
export async function inItsTurn<Answer>(
  urgency: Urgency,
  wanted: AbortSignal | undefined,
  send: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const { promise: turn, resolve: begin } = Promise.withResolvers<void>();
  const stopping = new AbortController();
  const question = { urgency, stopping, begin };
  const signal = wanted ? AbortSignal.any([wanted, stopping.signal]) : stopping.signal;
  // Whoever waits for a place hears of it at once.
  signal.addEventListener('abort', () => begin(), { once: true });
  waiting.push(question);
  letIn();
  try {
    await turn;
    signal.throwIfAborted();
    return await send(signal);
  } finally {
    asked.delete(question);
    const place = waiting.indexOf(question);
    if (place !== -1) waiting.splice(place, 1);
    letIn();
  }
}

function letIn(): void {
  for (;;) {
    const next = ORDER.flatMap((urgency) => waiting.find((one) => one.urgency === urgency) ?? [])[0];
    if (!next) return;
    if (asked.size >= settings.ai.atOnce) {
      if (next.urgency === 'pressed') makeWay();
      return;
    }
    waiting.splice(waiting.indexOf(next), 1);
    asked.add(next);
    next.begin();
  }
}

/** One place for each who waits, and no more. */
function makeWay(): void {
  const pressed = waiting.filter(({ urgency }) => urgency === 'pressed').length;
  const offered = [...asked].filter(({ urgency }) => urgency === 'offered');
  for (const { stopping } of offered.slice(0, pressed)) stopping.abort();
}
