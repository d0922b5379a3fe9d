import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { RECORDINGS } from '#web/foundation/device/wipe-device.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { keepsPage } from '#web/foundation/new-version.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useStore } from '#web/foundation/store.ts';
import { getRecorderState, hasRecorded, RECORDING_KEYS, useRecorderState } from './state.ts';

const Dialog = onDemand(async () => (await import('./dialog/recorder-dialog.tsx')).MeetingRecorderDialog);

async function lookForRecordings(): Promise<void> {
  const databases = await (globalThis as Partial<typeof globalThis>).indexedDB?.databases?.();
  hasRecorded.set(databases?.some(({ name }) => name === RECORDINGS) ?? false);
}
void lookForRecordings().catch(() => {});
// Another tab records. Should it be gone, this one goes on.
addEventListener('storage', ({ key }) => {
  if (key?.startsWith(RECORDING_KEYS)) hasRecorded.set(true);
});
// A page that is loaded anew records nothing until somebody resumes.
keepsPage(() => getRecorderState().phase !== 'closed');

export function MeetingRecorderDialog() {
  const { phase } = useRecorderState();
  const isAsked = useLocation().search.includes('sibbo-meeting=');
  const isWanted = useStore(hasRecorded) || nativeHost?.recorder !== undefined;
  const isGuest = useIsGuest();
  return !isGuest && (phase !== 'closed' || isAsked || isWanted) ? <Dialog /> : null;
}

const Question = onDemand(async () => (await import('./dialog/sound-question.tsx')).SoundQuestion);

/** Asks whoever signs out while sound waits on the device. `onThere`: it would ask from now on, if at all. */
export function SoundQuestion({ onThere }: { onThere: () => void }) {
  const isWanted = useStore(hasRecorded) || nativeHost?.recorder !== undefined;
  useEffect(() => {
    if (!isWanted) onThere();
  }, [isWanted, onThere]);
  return isWanted && <Question onThere={onThere} />;
}
