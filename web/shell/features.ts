/** Everything that features give to the shell: one line for each. */
import type { FrameParts, PageRoute, StandalonePage } from '#web/foundation/feature.ts';

export const pages: readonly PageRoute[] = [];

export const standalonePages: readonly StandalonePage[] = [];

export const parts: FrameParts = {};
