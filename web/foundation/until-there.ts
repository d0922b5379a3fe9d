import { untilNextTry } from './next-try.ts';

type Options = {
  signal?: AbortSignal;
  /** Hears how many tries have failed, and answers whether to go on. */
  onFailure?: (tries: number, error: unknown) => boolean;
};

/** What has to be there, or to arrive: tried again after 1, 2, 4, … seconds, and whenever there is new hope for a connection. */
export async function untilThere<Part>(
  load: () => Promise<Part>,
  { signal, onFailure = () => true }: Options = {},
): Promise<Part> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await load();
    } catch (error) {
      if (signal?.aborted || !onFailure(tries, error)) throw error;
    }
    await untilNextTry(tries - 1, { signal });
    signal?.throwIfAborted();
  }
}
