import { type ComponentType, lazy, type ReactNode, Suspense, useState } from 'react';

/**
 * A component that is fetched when it is first shown:
 *
 *     NewMessageDialog: onDemand(async () => (await import('./new-message-dialog.tsx')).NewMessageDialog)
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  let newest = fetched();
  function fetched() {
    return lazy(async () => {
      try {
        return { default: await load() };
      } catch (error) {
        // The connection may be back when it is shown again.
        newest = fetched();
        throw error;
      }
    });
  }
  return function OnDemand(props: Props) {
    const [Loaded] = useState(() => newest);
    return (
      <Suspense fallback={placeholder}>
        <Loaded {...props} />
      </Suspense>
    );
  };
}
