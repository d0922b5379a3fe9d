/** Watches over the sound of the current call, repairs it once by itself, and says so when that does not help. */
import { callStore } from '#web/foundation/call-state.ts';
import type { PhoneSoundStats } from '#web/foundation/host/phone-calls.ts';
import { reportSound } from '../queries.ts';
import { phoneCalls } from './phone.ts';
import { change, isStillIn, platform, session } from './session.ts';
import { checkSound, type SoundVerdict } from './sound-check.ts';

const MOST_TOLD = { attempts: 9, others: 100 };

let stop = () => {};
/** Repairs since it last was well, and in which call. */
let repairs = { callId: '', count: 0 };

/** Connects the room anew. Answers false where it was the line that was broken, and has come back. */
type Repair = () => Promise<boolean>;

export function checkSoundOf(callId: string, repair: Repair): void {
  stop();
  if (repairs.callId !== callId) repairs = { callId, count: 0 };
  const judge = (verdict: SoundVerdict, { micOn, others, session: sound }: PhoneSoundStats) => {
    if (!isStillIn(callId)) return;
    const isGood = verdict.sent && verdict.heard;
    const { output } = callStore.get();
    const report = {
      result: isGood ? 'ok' : 'problem',
      ...verdict,
      attempt: Math.min(repairs.count, MOST_TOLD.attempts),
      carrier: session.isNative ? 'app' : 'page',
      platform: platform(),
      micOn,
      others: Math.min(others, MOST_TOLD.others),
      ...(output && { output: output.kind }),
      ...(sound && { session: sound }),
    } as const;
    reportSound(callId, report).catch(() => {});
    if (isGood) {
      repairs.count = 0;
      change({ sound: null });
    } else if (repairs.count === 0) {
      repairs.count = 1;
      change({ sound: { ...verdict, stage: 'reconnecting' } });
      void repairSound(callId, repair);
    } else change({ sound: { ...verdict, stage: 'still' } });
  };
  const read = () => (session.isNative ? phoneCalls()?.soundStats?.() : session.media?.soundStats());
  const onQuiet = () => {
    if (callStore.get().sound) change({ sound: null });
  };
  stop = checkSound(async () => (await read()) ?? null, { onVerdict: judge, onQuiet });
}

export function stopCheckingSound(): void {
  stop();
  stop = () => {};
}

async function repairSound(callId: string, repair: Repair): Promise<void> {
  stopCheckingSound();
  // Nothing has been tried yet that would not help a second time.
  if (!(await repair())) repairs.count = 0;
  if (isStillIn(callId)) checkSoundOf(callId, repair);
}

/** The person asks for another try. */
export async function retrySound(repair: Repair): Promise<void> {
  const { sound, call } = callStore.get();
  if (sound?.stage !== 'still' || !call || !isStillIn(call.id)) return;
  change({ sound: { ...sound, stage: 'reconnecting' } });
  await repairSound(call.id, repair);
}
