import { useLocation } from 'react-router';
import { keysOnDevice } from '#web/foundation/device/device-storage.ts';
import type { FrameParts } from '#web/foundation/feature.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useRecorderState } from './state.ts';

const Dialog = onDemand(async () => (await import('./dialog/recorder-dialog.tsx')).MeetingRecorderDialog);

/** On a device that has recorded a meeting, some of it may wait to be sent, or to go on. */
const hasRecorded = keysOnDevice().some((key) => key.startsWith('sibbo.seq.'));

function MeetingRecorderDialog() {
  const { phase } = useRecorderState();
  const isAsked = useLocation().search.includes('sibbo-meeting=');
  const isGuest = useIsGuest();
  return !isGuest && (phase !== 'closed' || isAsked || hasRecorded) ? <Dialog /> : null;
}

export const parts: FrameParts = { MeetingRecorderDialog };
