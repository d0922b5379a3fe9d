/** Notices when one's own sound does not leave, or the others' does not arrive. */
import type { PhoneSoundStats as SoundStats } from '#web/foundation/host/phone-calls.ts';

const EVERY_MS = 5000;

export type SoundVerdict = { sent: boolean; heard: boolean };

/** Nothing where two readings cannot be compared. */
export function soundVerdict(before: SoundStats | null, now: SoundStats | null): SoundVerdict | null {
  if (!before || !now || before.micOn !== now.micOn || before.others !== now.others) return null;
  const sent = now.micOn ? hasGrown(before.sent, now.sent) : null;
  const heard = now.others > 0 ? hasGrown(before.received, now.received) : null;
  return sent === null && heard === null ? null : { sent: sent ?? true, heard: heard ?? true };
}

/** After a connection was made anew its counts begin anew, and tell nothing. */
const hasGrown = (before: number | null, now: number | null): boolean | null =>
  before === null || now === null || now < before ? null : now > before;

/** Nobody speaks who could be heard, and nobody hears the person: nothing is wrong with the sound. */
const isQuiet = (stats: SoundStats | null) => stats?.others === 0 && stats.sent === null;

type Hearer = {
  onVerdict: (verdict: SoundVerdict, stats: SoundStats) => void;
  /** For a while there has been nothing to judge. */
  onQuiet: () => void;
};

/**
 * Reads every few seconds, and tells each verdict that is another one than the last. Returns what ends it; a reading on its
 * way then tells nothing.
 */
export function checkSound(
  read: () => Promise<SoundStats | null>,
  { onVerdict, onQuiet }: Hearer,
): () => void {
  let last: SoundStats | null = null;
  let wasGood: boolean | null = null;
  let isStopped = false;
  const look = async () => {
    const stats = await read().catch(() => null);
    if (isStopped) return;
    const verdict = soundVerdict(last, stats);
    if (isQuiet(last) && isQuiet(stats)) onQuiet();
    last = stats;
    if (!verdict || !stats) return;
    const isGood = verdict.sent && verdict.heard;
    if (isGood === wasGood) return;
    wasGood = isGood;
    onVerdict(verdict, stats);
  };
  void look();
  const timer = setInterval(() => void look(), EVERY_MS);
  return () => {
    isStopped = true;
    clearInterval(timer);
  };
}
