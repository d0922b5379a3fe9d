import { adminPages } from '#web/admin/routes.tsx';
import type { FrameParts, PageRoute } from '#web/foundation/feature.ts';

/** The pages of every feature. */
export const pages: readonly PageRoute[] = [...adminPages];

/** What the features put into the frame. */
export const frameParts: readonly FrameParts[] = [];
