import type { FrameParts } from '#web/foundation/feature.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useStore } from '#web/foundation/store.ts';
import { presented } from './presented.ts';

const PresenterDialog = onDemand(
  async () => (await import('./presenting/presenter-dialog.tsx')).PresenterDialog,
);

function PresenterHost() {
  const now = useStore(presented);
  return now && <PresenterDialog key={now.file.id} {...now} onClose={() => presented.set(null)} />;
}

export const parts: FrameParts = { PresenterHost };
