/** The phone's side of calls, as the pages use it. */
import type { PhoneCalls } from '#web/foundation/host/phone-calls.ts';
import { endOf, isIphone, quietly, VarnoCall, VarnoScreen } from './native-plugins.ts';
import { powerReading, soundStats, thermalState } from './readings.ts';

/**
 * Stays false until the phone has answered, and also if asking fails.
 */
let canShareScreen = false;
async function askAboutScreen(): Promise<void> {
  canShareScreen = (await VarnoScreen.available()).available;
}
void quietly(askAboutScreen());

/**
 * What only iPhones offer. The pages have to reckon with these being absent elsewhere, as
 * `followPhoneCalls` does with `onLockScreen`.
 */
const ofIphones: Partial<PhoneCalls> = {
  setMic: (on) => VarnoCall.setMic({ on }),
  ringback: (on) => quietly(VarnoCall.ringback({ on })),
  micModes: () => VarnoCall.micModes(),
  soundStats: async () => soundStats(await VarnoCall.soundStats()),
  reconnectAudio: () => VarnoCall.reconnectAudio(),
};

const ofAndroid: Partial<PhoneCalls> = {
  // The same request to the phone as `setMic` on iPhones, under a name of its own, so each
  // platform has just one of the two.
  micState: (on) => VarnoCall.setMic({ on }),
  onLockScreen: (listener) => endOf(VarnoCall.addListener('lockScreen', listener)),
  showOverLock: (on) => VarnoCall.showOverLock({ on }),
  unlock: () => VarnoCall.unlock(),
  // Whatever the phone leaves out counts as not allowed.
  alerts: async () => {
    const { notifications, calls, fullScreen } = await VarnoCall.callAlerts();
    return {
      notifications: notifications === true,
      calls: calls === true,
      fullScreen: fullScreen === true,
    };
  },
  openAlerts: (what) => VarnoCall.openCallAlerts({ what }),
};

/**
 * Methods that take a listener return what `endOf` makes of it, a function that stops the
 * listening. The platform's own part is spread in last, so it would win over a member of the same
 * name.
 */
export const phoneCalls: PhoneCalls = {
  nativeAudio: isIphone,
  started: (call) => VarnoCall.start(call),
  connected: (call) => VarnoCall.connected(call),
  ended: ({ callId }) => VarnoCall.end({ callId }),
  // Without an id the key is left out altogether: `setHeld(true)` sends only `on`.
  setHeld: (on, callId) => VarnoCall.setHeld({ on, ...(callId && { callId }) }),
  setSpeaker: (on, isAutomatic = false) => VarnoCall.setSpeaker({ on, auto: isAutomatic }),
  screenShare: {
    // A getter, because the phone answers after this object is built. A plain value would stay
    // false for good.
    get available() {
      return canShareScreen;
    },
    start: (room) => VarnoScreen.start(room),
    stop: () => VarnoScreen.stop(),
    onEnded: (listener) => endOf(VarnoScreen.addListener('ended', () => listener())),
  },
  // Asked for or reported, the state goes through `thermalState`, so both ways give the same
  // values.
  thermal: async () => thermalState((await VarnoCall.thermal()).state),
  onThermal: (listener) =>
    endOf(VarnoCall.addListener('thermal', ({ state }) => listener({ state: thermalState(state) }))),
  power: async () => powerReading(await VarnoCall.power()),
  audioOutput: () => VarnoCall.audioOutput(),
  onAudioOutput: (listener) => endOf(VarnoCall.addListener('audioOutput', listener)),
  // Only a missing id is left out here. An empty one is still sent, unlike in `setHeld`.
  pickAudioOutput: (id) => VarnoCall.pickAudioOutput({ ...(id !== undefined && { id }) }),
  setOrientation: (lock) => VarnoCall.setOrientation({ lock }),
  onAnswer: (listener) => endOf(VarnoCall.addListener('answer', listener)),
  onIncoming: (listener) => endOf(VarnoCall.addListener('incoming', listener)),
  onOpenCall: (listener) => endOf(VarnoCall.addListener('openCall', listener)),
  // `endCallHere` tells the server of another organization only about calls that were turned down,
  // so a missing `declined` has to become false.
  onEnded: (listener) =>
    endOf(
      VarnoCall.addListener('ended', ({ callId, orgId, declined }) =>
        listener({ callId, orgId, declined: declined === true }),
      ),
    ),
  onHeld: (listener) => endOf(VarnoCall.addListener('held', listener)),
  onMicChanged: (listener) => endOf(VarnoCall.addListener('micChanged', listener)),
  onAudioLost: (listener) => endOf(VarnoCall.addListener('audioLost', listener)),
  ...(isIphone ? ofIphones : ofAndroid),
};
