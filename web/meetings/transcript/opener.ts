import { createContext } from 'react';

/**
 * Opens the transcript of the meeting that is shown, at a line or at its top. Null where there is no room for one: then nothing
 * leads there.
 */
export const TranscriptOpener = createContext<((seq: number | null) => void) | null>(null);
