import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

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
): ComponentType<Props> {
  let Loaded: ComponentType<Props> | undefined;
  return function OnDemand(props: Props) {
    const [Shown, setShown] = useState(() => Loaded);
    const [failure, setFailure] = useState<{ error: unknown }>();
    useEffect(() => {
      const show = async () => {
        try {
          Loaded = await load();
          setShown(() => Loaded);
        } catch (error) {
          // Shown again it is fetched again: the connection may be back.
          setFailure({ error });
        }
      };
      if (!Shown) void show();
    }, [Shown]);
    if (failure) throw failure.error;
    return Shown ? <Shown {...props} /> : placeholder;
  };
}
