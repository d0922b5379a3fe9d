/** What the server has of a presentation while it runs: the state, and every half minute that its presenter is still there. */
import type { PresentationState } from '#shared/vocabulary/presentation-model.ts';
import { MOST_LISTENERS } from '#shared/vocabulary/presentations.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveState, sendHeartbeat } from '../queries.ts';
import { createStateSaver } from './state-saver.ts';

type OnServerOptions = {
  fileId: string;
  /** Comes when the presenter leaves. */
  signal: AbortSignal;
  /** The presentation's id, while it runs. */
  idOf: () => string | undefined;
  stateOf: () => PresentationState;
  listeners: () => number;
  /** The server has ended it, and why. */
  onEnded: (message: string) => void;
  say: ReturnType<typeof useToast>;
};

/** The newest session of each file: what an older one still saves must not turn its slides back. */
const newest = new Map<string, AbortSignal>();

const ENDED = () => translate('This presentation has ended.');

/** Whether the server said that there is none any more. */
export const isOver = (error: unknown): boolean => error instanceof ApiError && error.status === 404;

export function keepOnServer({ fileId, signal, idOf, stateOf, listeners, onEnded, say }: OnServerOptions) {
  newest.set(fileId, signal);
  let wasSaveRefused = false;

  const saver = createStateSaver(async () => {
    const id = idOf();
    if (!id || newest.get(fileId) !== signal) return true;
    try {
      await saveState(id, stateOf());
      wasSaveRefused = false;
      return true;
    } catch (error) {
      if (isOver(error)) onEnded(ENDED());
      else if (wasRefused(error) && !wasSaveRefused) {
        wasSaveRefused = true;
        say(translate('What you draw is not saved any more. Clear a slide to go on.'), 'error');
      }
      return wasRefused(error);
    }
  });

  async function beat(): Promise<void> {
    const id = idOf();
    if (!id) return;
    try {
      const { ended, reason } = await sendHeartbeat(id, Math.min(listeners(), MOST_LISTENERS));
      if (!ended) return;
      onEnded(
        reason === 'quota'
          ? translate('This vavado has used its live presentation minutes for this month.')
          : ENDED(),
      );
    } catch (error) {
      if (isOver(error)) onEnded(ENDED());
    }
  }

  return { saver, beat: () => void beat() };
}
