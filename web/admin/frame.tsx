import { useVoiceAvailable } from '#web/foundation/dictation/queries.ts';
import type { FrameParts } from '#web/foundation/feature.ts';

export const parts: FrameParts = { useVoiceAvailable };
