import type { FrameParts } from '#web/foundation/feature.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const parts: FrameParts = {
  CrmHostBridge: onDemand(async () => (await import('./host/crm-host-bridge.tsx')).CrmHostBridge),
};
