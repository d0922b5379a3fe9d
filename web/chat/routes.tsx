import type { PageRoute } from '#web/foundation/feature.ts';

export const chatPages: readonly PageRoute[] = [];
