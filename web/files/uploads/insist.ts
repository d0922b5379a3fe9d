import { ApiError } from '#web/foundation/api.ts';
import { onComeBack } from '#web/foundation/come-back.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { translate } from '#web/foundation/words.ts';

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
  let failures = 0;
  const begin = () => {
    lastProgress = Date.now();
    failures = 0;
  };

  const insist: Insist = async (step, lookAgain) => {
    signal.throwIfAborted();
    try {
      const result = await step();
      begin();
      return result;
    } catch (error) {
      signal.throwIfAborted();
      // Until somebody adds storage, all tries would end the same.
      if (!(error instanceof ApiError) || !mayPass(error) || error.code === 'storage_full') throw error;
      if (Date.now() - lastProgress >= LONGEST_STALL) {
        throw new ApiError(0, 'stalled', translate('Upload stopped.'));
      }
      if (error.status === 409) await lookAgain?.().catch(() => {});
      signal.throwIfAborted();
    }
    failures += 1;
    await untilNextTry(failures - 1, { signal });
    return insist(step, lookAgain);
  };

  begin();
  onComeBack(begin, done.signal);
  try {
    return await work(insist);
  } finally {
    done.abort();
  }
}

/** Whether asking again can help: nothing came, another step is due, there was too much at once, or the server failed. */
export const mayPass = ({ status }: ApiError): boolean =>
  status === 0 || status === 409 || status === 429 || status >= 500;
