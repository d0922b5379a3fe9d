import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

/** `preload` fetches it ahead: then it is there at once when it is shown. */
export type OnDemand<Props> = ((props: Props) => ReactNode) & { preload: () => Promise<void> };

/**
 * A component that is fetched when it is first shown:
 *
 *     NewMessageDialog: onDemand(async () => (await import('./new-message-dialog.tsx')).NewMessageDialog)
 *
 * React's own `lazy` would keep a placeholder on the screen for at least 300 ms, however soon the component is there.
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder: ReactNode = null,
): OnDemand<Props> {
  let Loaded: ComponentType<Props> | undefined;
  let loading: Promise<void> | undefined;
  const fetchIt = async () => {
    try {
      Loaded = await load();
    } finally {
      // After a failure, whoever asks next fetches it again.
      loading = undefined;
    }
  };
  const preload = async () => {
    if (!Loaded) await (loading ??= fetchIt());
  };
  function Shown(props: Props) {
    const [Here, setHere] = useState(() => Loaded);
    const [failure, setFailure] = useState<{ error: unknown }>();
    useEffect(() => {
      const show = async () => {
        try {
          await preload();
          setHere(() => Loaded);
        } catch (error) {
          // Shown again it is fetched again: the connection may be back.
          setFailure({ error });
        }
      };
      if (!Here) void show();
    }, [Here]);
    if (failure) throw failure.error;
    return Here ? <Here {...props} /> : placeholder;
  }
  return Object.assign(Shown, { preload });
}

const STARTED_MS = 1000;

let isOver = false;

/** Whether the page's first second is over: until then it belongs to what people came for. */
export function useHasStarted(): boolean {
  const [hasStarted, setStarted] = useState(isOver);
  useEffect(() => {
    const start = () => {
      isOver = true;
      setStarted(true);
    };
    const timer = setTimeout(start, isOver ? 0 : STARTED_MS);
    return () => clearTimeout(timer);
  }, []);
  return hasStarted;
}

/**
 * A part of the frame that hardly anybody needs in the page's first second: it does not hold up what they came for.
 * `isAsked`: whether somebody wants it already.
 */
export function afterStart<Props extends object>(
  Part: ComponentType<Props>,
  isAsked: (props: Props) => boolean = () => false,
): (props: Props) => ReactNode {
  return function Later(props) {
    const hasStarted = useHasStarted();
    return (hasStarted || isAsked(props)) && <Part {...props} />;
  };
}
