import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

/** `preload` fetches it ahead: then it is there at once when it is shown. */
type OnDemand<Props> = ((props: Props) => ReactNode) & { preload: () => Promise<void> };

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
