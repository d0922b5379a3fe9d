/**
 * What calls have on a phone besides the page: its own call screen, its sound, its heat. What one kind of phone lacks is
 * missing there. Each `on…` returns what ends it.
 */
import type { SoundOutput } from '#shared/vocabulary/calls.ts';

export type PhoneCalls = {
  /** The phone itself carries the sound of calls, where the server lets it. */
  nativeAudio: boolean;
  started: (call: PhoneCall & { name: string; video: boolean }) => Promise<unknown>;
  connected: (call: ConnectedPhoneCall) => Promise<unknown>;
  ended: (call: Pick<PhoneCall, 'callId'>) => Promise<unknown>;
  setHeld: (on: boolean, callId: string) => Promise<unknown>;
  /** `isAutomatic`: nobody pressed anything. */
  setSpeaker: (on: boolean, isAutomatic?: boolean) => Promise<unknown>;
  /** Of the phone's own microphone. */
  setMic?: (on: boolean) => Promise<unknown>;
  /** How the page's microphone stands. */
  micState?: (on: boolean) => Promise<unknown>;
  ringback?: (on: boolean) => Promise<unknown>;
  screenShare: {
    available: boolean;
    /** Fails with the `code` "cancelled" when the person thinks better of it. */
    start: (room: { callId: string; url: string; token: string }) => Promise<unknown>;
    stop: () => Promise<unknown>;
    onEnded: (listener: () => void) => () => void;
  };
  thermal: () => Promise<ThermalState>;
  onThermal: (listener: (change: { state: ThermalState }) => void) => () => void;
  power: () => Promise<PowerReading>;
  audioOutput: () => Promise<PhoneSound>;
  onAudioOutput: (listener: (output: PhoneSound) => void) => () => void;
  /** Without an id the phone shows its own list. */
  pickAudioOutput: (id?: string) => Promise<unknown>;
  /** The system's ways to hear the person, and less around them. */
  micModes?: () => Promise<unknown>;
  soundStats?: () => Promise<PhoneSoundStats | null>;
  reconnectAudio?: () => Promise<unknown>;
  setOrientation: (lock: 'landscape' | 'portrait' | 'free') => Promise<unknown>;
  showOverLock?: (on: boolean) => Promise<unknown>;
  /** Asks the person to unlock the phone, and opens the app. */
  unlock?: () => Promise<unknown>;
  alerts?: () => Promise<CallAlerts>;
  openAlerts?: (what: 'notifications' | 'fullScreen') => Promise<unknown>;

  // What happens on the phone's own call screen. Whoever starts the app hands it to the store of calls.
  onAnswer: (listener: (call: PhoneEvent) => void) => () => void;
  onIncoming: (listener: (call: PhoneEvent) => void) => () => void;
  onOpenCall: (listener: (call: PhoneEvent) => void) => () => void;
  onEnded: (listener: (call: PhoneEvent & { declined: boolean }) => void) => () => void;
  onHeld: (listener: (call: { callId: string; on: boolean }) => void) => () => void;
  onMicChanged: (listener: (change: { on: boolean }) => void) => () => void;
  onAudioLost: (listener: (call: { callId: string }) => void) => () => void;
  onLockScreen?: (listener: (change: { on: boolean }) => void) => () => void;
};

type PhoneEvent = { callId: string; orgId: string };

/** `startedAt`: in milliseconds. */
export type PhoneCall = { callId: string; orgId: string; startedAt: number };

/** With `audioToken` the phone joins the room at `url` for the sound. */
export type ConnectedPhoneCall = Pick<PhoneCall, 'callId'> &
  Partial<PhoneCall> & { deviceKey?: string; url?: string; audioToken?: string; video?: boolean };

/** `picker`: the phone has its own list to choose from. */
export type PhoneSound = {
  kind: SoundOutput;
  name: string;
  picker: boolean;
  choices: readonly { id: string; kind: SoundOutput; name: string }[];
};

/** The same as the page counts; `session`: how the phone holds its sound. */
export type PhoneSoundStats = {
  micOn: boolean;
  sent: number | null;
  others: number;
  received: number | null;
  session?: 'callkit' | 'own' | 'none';
};

/** What the phone lets calls do: tell of themselves, ring, and show over the lock screen. */
export type CallAlerts = { notifications: boolean; calls: boolean; fullScreen: boolean };

export type ThermalState = 'nominal' | 'fair' | 'serious' | 'critical';

/** What a phone tells of its battery and its load. */
export type PowerReading = {
  battery: number | null;
  charging: boolean | null;
  lowPower: boolean | null;
  model: string | null;
  network: 'wifi' | 'cell' | 'other' | null;
  pressure: ThermalState | null;
  headroom: number | null;
};
