/*
 * Wraps the guests' home page so that its code is imported on demand.
 */
import { onDemand } from '#web/foundation/on-demand.tsx';

export const GuestHome = onDemand(async () => (await import('./guest-home.tsx')).GuestHome);
