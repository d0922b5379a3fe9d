/** Which page has a meeting's sound: the one that records it sends it, too, and the others leave it alone. */
const RECORDING = 'varno.recording.';
const locks = (): LockManager | undefined => (navigator as Partial<Navigator>).locks;

/** The lock of that name until it is let go; null where another page has it. Browsers without locks have it always. */
export function hold(name: string): Promise<(() => void) | null> {
  const all = locks();
  if (!all) return Promise.resolve(() => {});
  return new Promise((resolve) => {
    const keep = (lock: Lock | null) => {
      if (lock)
        return new Promise<void>((letGo) => {
          resolve(letGo);
        });
      resolve(null);
      return undefined;
    };
    all.request(name, { ifAvailable: true }, keep).catch(() => resolve(() => {}));
  });
}

/** The page that records a meeting holds it for as long as it lives. Of a call it holds the session in which it listens. */
export const holdMeeting = (meetingId: string): Promise<(() => void) | null> => hold(RECORDING + meetingId);

/** Resolves once no other page records it. */
export async function meetingIsFree(meetingId: string, signal: AbortSignal): Promise<void> {
  await locks()?.request(RECORDING + meetingId, { signal }, () => {});
}

export async function meetingsBeingRecorded(): Promise<string[]> {
  const { held = [] } = (await locks()?.query()) ?? {};
  return held.flatMap(({ name }) => (name?.startsWith(RECORDING) ? [name.slice(RECORDING.length)] : []));
}
