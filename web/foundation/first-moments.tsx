/**
 * A page's first moments belong to what people came for: on a slow computer each question to the server and each part of
 * the frame holds that up. What nobody sees before it waits until the first screen stands, and what nobody needs in the
 * first second until that is over.
 */
import { type ComponentType, type ReactNode, useEffect } from 'react';
import { appQueryCache } from './query-cache.ts';
import { createStore, useStore } from './store.ts';
import { whenIdle } from './when-idle.ts';

const STARTED_MS = 1000;
const LOOK_AGAIN_MS = 250;
/** On a bad line the answers may take for ever. */
const MOST_LOOKS = 20;

const isDrawn = createStore(false);
const hasStarted = createStore(false);

/** Whether the first screen stands. */
export function useFirstDrawn(): boolean {
  const isThere = useStore(isDrawn);
  useEffect(() => (isThere ? undefined : whenIdle(() => isDrawn.set(true))), [isThere]);
  return isThere;
}

/** What comes once the first screen stands. */
export function AfterDrawn({ children }: { children: ReactNode }) {
  return useFirstDrawn() && children;
}

const isWaitedFor = () =>
  appQueryCache.isFetching({ predicate: ({ state }) => state.data === undefined }) > 0;

let isAwaited = false;

/** Begins with the first screen that asks. Its second is over when what it shows has come, too. */
function awaitStart(): void {
  if (isAwaited) return;
  isAwaited = true;
  const look = (left: number) => {
    if (left > 0 && isWaitedFor()) setTimeout(look, LOOK_AGAIN_MS, left - 1);
    else hasStarted.set(true);
  };
  setTimeout(look, STARTED_MS, MOST_LOOKS);
}

/** Whether the page's first second is over. */
export function useHasStarted(): boolean {
  useEffect(awaitStart, []);
  return useStore(hasStarted);
}

/**
 * A part of the frame that hardly anybody needs in the page's first second. `isAsked`: whether somebody wants it already.
 */
export function afterStart<Props extends object>(
  Part: ComponentType<Props>,
  isAsked: (props: Props) => boolean = () => false,
): (props: Props) => ReactNode {
  return function Later(props) {
    const isOver = useHasStarted();
    return (isOver || isAsked(props)) && <Part {...props} />;
  };
}

const NEXT_MS = 1500;

/**
 * Fetches what people open next from a screen, once that has stood for a while (`afterMs`). What does not come is fetched when
 * needed.
 */
export function fetchNext(load: () => Promise<unknown>, afterMs = NEXT_MS): void {
  const fetchIt = () => setTimeout(() => void load().catch(() => {}), afterMs);
  if (hasStarted.get()) {
    fetchIt();
    return;
  }
  const forget = hasStarted.subscribe(() => {
    forget();
    fetchIt();
  });
}
