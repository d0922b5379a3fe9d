/** What team chat gives to the frame. */
import type { FrameParts } from '#web/foundation/feature.ts';
import { usePrefetchMessages } from './data/prefetch.ts';

export const chatParts: FrameParts = { usePrefetchMessages };
