import { ApiError } from '#web/foundation/api.ts';
import { onComeBack } from '#web/foundation/come-back.ts';
import { translate } from '#web/foundation/words.ts';

const FIRST_WAIT = 1000;
const LONGEST_WAIT = 30_000;
const LONGEST_STALL = 10 * 60_000;

/** Takes a step until it succeeds. The server may say that another step comes next: then `lookAgain` finds out which. */
type Insist = <Result>(step: () => Promise<Result>, lookAgain?: () => Promise<void>) => Promise<Result>;

/** Does work of many steps over a bad network. It ends when nothing has succeeded for ten minutes. */
export async function insistOn<Result>(
  work: (insist: Insist) => Promise<Result>,
  signal: AbortSignal,
): Promise<Result> {
  const done = new AbortController();
  let lastProgress = 0;
  let wait = 0;
  let goOn = () => {};
  const begin = () => {
    lastProgress = Date.now();
    wait = FIRST_WAIT;
  };
  const pause = () =>
    new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, wait);
      wait = Math.min(LONGEST_WAIT, wait * 2);
      goOn = () => {
        clearTimeout(timer);
        resolve();
      };
    });

  const insist: Insist = async (step, lookAgain) => {
    signal.throwIfAborted();
    try {
      const result = await step();
      begin();
      return result;
    } catch (error) {
      signal.throwIfAborted();
      if (!(error instanceof ApiError) || !mayPass(error)) throw error;
      if (Date.now() - lastProgress >= LONGEST_STALL) {
        throw new ApiError(0, 'stalled', translate('Upload stopped.'));
      }
      if (error.status === 409) await lookAgain?.().catch(() => {});
      signal.throwIfAborted();
    }
    await pause();
    return insist(step, lookAgain);
  };

  begin();
  signal.addEventListener('abort', () => goOn(), { signal: done.signal });
  onComeBack(() => {
    begin();
    goOn();
  }, done.signal);
  try {
    return await work(insist);
  } finally {
    done.abort();
  }
}

/** Whether asking again can help: nothing came, another step is due, there was too much at once, or the server failed. */
export const mayPass = ({ status }: ApiError): boolean =>
  status === 0 || status === 409 || status === 429 || status >= 500;
