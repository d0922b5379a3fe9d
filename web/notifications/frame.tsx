/*
 * Calls hearNews on import, while the popup manager's module loads on demand.
 */
import { onDemand } from '#web/foundation/on-demand.tsx';
import { hearNews } from './delivery/early-news.ts';

hearNews();

export const PopupManager = onDemand(async () => (await import('./delivery/popup-manager.tsx')).PopupManager);
