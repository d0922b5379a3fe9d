import { type ComponentType, lazy, type ReactNode, Suspense } from 'react';

/**
 * A component that is fetched when it is first shown:
 *
 *     NewMessageDialog: onDemand(async () => (await import('./new-message-dialog.tsx')).NewMessageDialog)
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  const Loaded = lazy(async () => ({ default: await load() }));
  return (props) => (
    <Suspense fallback={placeholder}>
      <Loaded {...props} />
    </Suspense>
  );
}
