import type { FrameParts } from '#web/foundation/feature.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { hearNews } from './delivery/early-news.ts';

hearNews();

export const parts: FrameParts = {
  PopupManager: onDemand(async () => (await import('./delivery/popup-manager.tsx')).PopupManager),
};
