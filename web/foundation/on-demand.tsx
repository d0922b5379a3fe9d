import {
  type ComponentType,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useState,
} from 'react';
import { isOutdated, renewPage } from './new-version.ts';
import { SlowOpening } from './ui/loading.tsx';
import { useToast } from './ui/toasts.tsx';
import { untilThere } from './until-there.ts';
import { translate } from './words.ts';

/** `preload` fetches it ahead: then it is there at once when it is shown. */
type OnDemand<Props> = ((props: Props) => ReactNode) & { preload: () => Promise<void> };

/** What stands in the place of a part that cannot be fetched. `isAwaited`: a screen, without which there is nothing. */
type Missing = { instead: ReactNode; isAwaited: boolean };

/** Given by the boundary around a part, for the first one inside. Without it the part's placeholder stays. */
export const MissingPart = createContext<Missing | null>(null);

/**
 * A component that is fetched when it is first shown:
 *
 *     NewMessageDialog: onDemand(async () => (await import('./new-message-dialog.tsx')).NewMessageDialog)
 *
 * Where its file does not come, what stands around it stays as it is. A dialog that somebody asked for, which is one with
 * `onClose` and without an `open` that says no, tells so and closes. Everything else is fetched again until it is there.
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
    if (Here) {
      return (
        <MissingPart value={null}>
          <Here {...props} />
        </MissingPart>
      );
    }
    const { open = true, onClose } = props as { open?: unknown; onClose?: () => void };
    const onGiveUp = open ? onClose : undefined;
    return (
      <Coming
        // Whoever asks for it now is not kept waiting by earlier failures.
        key={String(onGiveUp !== undefined)}
        preload={preload}
        onHere={() => setHere(() => Loaded)}
        onGiveUp={onGiveUp}
        placeholder={placeholder}
      />
    );
  }
  return Object.assign(Shown, { preload });
}

type ComingProps = {
  preload: () => Promise<void>;
  onHere: () => void;
  /** Of a dialog that somebody waits for. */
  onGiveUp: (() => void) | undefined;
  placeholder: ReactNode;
};

/** Before somebody who waits for a dialog is told. */
const MOST_TRIES = 2;

function Coming({ preload, onHere, onGiveUp, placeholder }: ComingProps) {
  const around = useContext(MissingPart);
  const [isMissing, setMissing] = useState(false);
  const tellWhy = useTellWhy();
  const isAsked = onGiveUp !== undefined;
  const show = useEffectEvent(onHere);

  /** Answers whether to go on. */
  const fail = useEffectEvent((tries: number): boolean => {
    if (isAsked && tries === MOST_TRIES) {
      void tellWhy();
      onGiveUp();
      return false;
    }
    if (!isAsked) void renewPage(around?.isAwaited ?? false);
    // Without a connection the placeholder says what it waits for.
    setMissing(navigator.onLine);
    return true;
  });

  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    untilThere(preload, { signal, onFailure: (tries) => fail(tries) }).then(
      () => show(),
      () => {},
    );
    return () => leaving.abort();
  }, [preload]);

  if (isAsked) return <SlowOpening />;
  return isMissing && around ? around.instead : placeholder;
}

/** Tells whoever has asked for something that it cannot be fetched. */
function useTellWhy(): () => Promise<void> {
  const toast = useToast();
  return async () => {
    if (await isOutdated()) {
      const update = { label: translate('Update'), onClick: () => location.reload(), isOfPage: true };
      toast(translate('A new version of Halvo Varno is ready'), 'ok', update);
    } else toast(translate('That did not work. Try again.'), 'error');
  };
}
