import { useMutation } from '@tanstack/react-query';
import type { CallSibboState } from '#shared/records/listening.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { listenDevice } from './listen-device.ts';
import { listenApi, type SibboTarget, sibboStateQuery } from './queries.ts';
import { listenerRegistry } from './use-sibbo-listener.ts';

/** Nothing where the server cannot be told yet, and the device does it all the same. */
type Answer = Promise<CallSibboState | undefined>;

const add = (path: string): Answer => askAgain(() => listenApi.add(path, listenDevice()));

/** The last mark of which nobody knows whether it was made. */
let lostMark = { path: '', clientKey: '', pressedAt: 0 };

/** Whoever presses again at once means the same moment. */
async function mark(path: string): Answer {
  const pressedAt = Date.now();
  const isSame = lostMark.path === path && pressedAt - lostMark.pressedAt < MINUTE_MS;
  const { clientKey } = isSame ? lostMark : { clientKey: newClientKey() };
  lostMark = { path, clientKey, pressedAt };
  const answer = await askAgain(() => listenApi.mark(path, clientKey), { until: pressedAt + MINUTE_MS });
  lostMark = { path: '', clientKey: '', pressedAt: 0 };
  return answer;
}

function pause(path: string): Answer {
  const pressedAt = Date.now();
  return listenerRegistry.get(path)?.pause() ?? askAgain(() => listenApi.pause(path, pressedAt));
}

async function resume(path: string): Answer {
  const listener = listenerRegistry.get(path);
  await listener?.beforeResume();
  try {
    return await askAgain(() => listenApi.resume(path, listener?.session()));
  } finally {
    // Also where only the answer was lost.
    listener?.look();
  }
}

async function end(path: string): Answer {
  const pressedAt = Date.now();
  const listener = listenerRegistry.get(path);
  await listener?.hush();
  try {
    return await askAgain(() => listenApi.end(path, pressedAt));
  } catch (error) {
    listener?.goOn();
    if (wasRefused(error) && error.status === 404) return { sibbo: null, canAdd: true };
    throw error;
  }
}

/** What Sibbo's host can do with it, and who adds it. */
export function useSibboActions(target: SibboTarget) {
  const use = (work: (path: string) => Answer) => ({
    mutationFn: () => work(target.path),
    onSuccess: (answer: CallSibboState | undefined) =>
      answer ? showAnswer(sibboStateQuery(target), answer) : undefined,
  });
  return {
    add: useMutation(use(add)),
    pause: useMutation(use(pause)),
    resume: useMutation(use(resume)),
    mark: useMutation(use(mark)),
    end: useMutation(use(end)),
  };
}
