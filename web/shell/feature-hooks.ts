/** Hooks of features that the shell calls, and what they answer until the feature is there. */
import type { ArchiveForEveryone } from '#web/foundation/feature.ts';
import { parts } from './features.ts';

const doNothing = () => {};

export const useArchiveForEveryone = parts.useArchiveForEveryone ?? ((): ArchiveForEveryone | null => null);
export const usePrefetchMessages = parts.usePrefetchMessages ?? (() => doNothing);
export const useRememberRecentConversations = parts.useRememberRecentConversations ?? doNothing;
export const useVoiceAvailable = parts.useVoiceAvailable ?? (() => false);
export const useSibboStatus = parts.useSibboStatus ?? (() => ({ data: undefined }));
export const useSupportRepMe = parts.useSupportRepMe ?? (() => ({ data: undefined }));
