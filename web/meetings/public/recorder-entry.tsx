import { onDemand } from '#web/foundation/on-demand.tsx';

/** Where a meeting in a room begins, with the person's earlier ones. */
export const RecorderEntry = onDemand(async () => (await import('../list/recorder-entry.tsx')).RecorderEntry);
