/**
 * "Pause" and "Resume" hold from the moment in which they are pressed, with or without a line. The server hears of them in their order, and
 * before the sound that follows: it would take that for a part of the pause.
 */
import { atMost } from '#shared/at-most.ts';
import type { SibboMeeting } from '#shared/records/meetings.ts';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { meetingsApi } from '../queries.ts';
import { getRecorderState, type Press, setRecorderState } from '../state.ts';
import { keepPresses, keptPresses } from './kept-sound.ts';
import { isRefusedForGood } from './refused.ts';

const isHandled = (meetingId: string) => getRecorderState().meetingId === meetingId;
const untoldOf = async (meetingId: string): Promise<readonly Press[]> =>
  isHandled(meetingId) ? getRecorderState().untold : keptPresses(meetingId);

/** Of the meeting that is open here. */
export function notePress(press: Press): void {
  const { meetingId, meeting, untold: before } = getRecorderState();
  if (!meetingId) return;
  const untold = [...before, press];
  setRecorderState({ untold, meeting: meeting && withPresses(meeting, [press]) });
  void keepPresses(meetingId, untold);
  void tellPresses(meetingId).catch(() => {});
}

const inTurn = atMost(1);

/** Fails where nobody answers. What the server refuses came too late to count. */
export const tellPresses = (meetingId: string): Promise<void> =>
  inTurn(async () => {
    for (;;) {
      const [press] = await untoldOf(meetingId);
      if (!press) return;
      const meeting = await tell(meetingId, press);
      const untold = (await untoldOf(meetingId)).slice(1);
      if (isHandled(meetingId))
        setRecorderState({ untold, ...(meeting && { meeting: withPresses(meeting, untold) }) });
      await keepPresses(meetingId, untold);
    }
  });

async function tell(meetingId: string, { what, at, byItself }: Press): Promise<SibboMeeting | null> {
  try {
    const { meeting } = await meetingsApi[what](meetingId, at, byItself);
    return meeting;
  } catch (error) {
    if (isRefusedForGood(error)) return null;
    throw error;
  }
}

/** A meeting as the server tells it, with what was pressed here since then. */
export function withPresses(meeting: SibboMeeting, presses: readonly Press[]): SibboMeeting {
  if (meeting.state === 'ended' || presses.length === 0) return meeting;
  let { pauses } = meeting;
  for (const { what, at, byItself = false } of presses) {
    // The meeting's times are the server's.
    const time = new Date(at - onThisClock(0)).toISOString();
    const isPaused = pauses.some(({ to }) => to === null);
    if (what === 'resume') pauses = pauses.map((pause) => ({ ...pause, to: pause.to ?? time }));
    else if (!isPaused) pauses = [...pauses, { ...PRESSED, from: time, pausedBy: meeting.host, byItself }];
  }
  return { ...meeting, pauses, state: pauses.some(({ to }) => to === null) ? 'paused' : 'live' };
}

const PRESSED = { to: null, pausedVia: 'button', resumedBy: null, resumedVia: null } as const;

addEventListener('online', () => {
  const { meetingId } = getRecorderState();
  if (meetingId) void tellPresses(meetingId).catch(() => {});
});
