/*
 * Loads the host bridge through a dynamic import, apart from the main code.
 */
import { onDemand } from '#web/foundation/on-demand.tsx';

export const CrmHostBridge = onDemand(async () => (await import('./host/crm-host-bridge.tsx')).CrmHostBridge);
