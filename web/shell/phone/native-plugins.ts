/**
 * What the phone app's own program gives its pages, beside Capacitor's usual plugins. That program is not part of this
 * project: whoever builds it finds here every call that the pages make and every event that they wait for. A call that
 * fails says why in its `code`; events that come before a page listens wait for it.
 */
import { Capacitor, type PluginListenerHandle, registerPlugin } from '@capacitor/core';
import type { ContactKind } from '#web/foundation/contact/calling-apps.ts';
import type {
  CallAlerts,
  ConnectedPhoneCall,
  PhoneCall,
  PhoneSound,
  PhoneSoundStats,
} from '#web/foundation/host/phone-calls.ts';
import type {
  PhoneApp,
  PhotoAccess,
  RecentPhoto,
  RecordedPiece,
  SuggestedConversation,
} from '#web/foundation/host/phone-host.ts';

export const isIphone = Capacitor.getPlatform() === 'ios';
export const phonePlatform = isIphone ? 'ios' : 'android';

/** A call of which nothing is awaited but its end. */
type Done = Promise<unknown>;

type Tells<Events> = {
  addListener: <Name extends keyof Events>(
    event: Name,
    listener: (told: Events[Name]) => void,
  ) => Promise<PluginListenerHandle>;
};

/** A file of the phone's, by its path there. */
export type NativeFile = { path: string; name: string; type?: string; size: number };

type SmallerVideo = Partial<NativeFile> & { size: number; tooLarge?: boolean };

type VideoWork = Tells<{
  progress: {
    item: number;
    items: number;
    stage: 'download' | 'copy' | 'send' | 'shrink';
    fraction: number;
  };
}> & {
  /** The pieces of one video in their order, as base64. */
  receive: (piece: { id: string; ext: string; data: string; first: boolean }) => Done;
  /** Makes the video that was received smaller: 720p, and only the part from `startMs` to `endMs`. */
  shrink: (video: {
    id: string;
    ext: string;
    name: string;
    maxBytes: number;
    startMs?: number;
    endMs?: number;
  }) => Promise<SmallerVideo>;
  /** Ends what is under way, which then fails with the code "cancelled". */
  cancel: () => Done;
};

/** The phone's own browser, on iPhones. Ends with the address below `redirect` that it came to, or the code "canceled". */
export const VarnoAuth = registerPlugin<{
  signIn: (page: { url: string; redirect: string; private: boolean }) => Promise<{ url: string }>;
}>('VarnoAuth');

/** The system's way to draw on a file, on iPhones. Without a `path` the person thought better of it. */
export const VarnoMarkup = registerPlugin<{
  edit: (file: { path: string; name: string }) => Promise<{ path?: string; name?: string }>;
}>('VarnoMarkup');

/** The library of photos and videos, on iPhones. */
export const VarnoPhotos = registerPlugin<
  VideoWork & {
    recent: (wish: {
      ask: boolean;
      limit: number;
    }) => Promise<{ access: PhotoAccess; photos: RecentPhoto[] }>;
    load: (wish: {
      ids: readonly string[];
      maxVideoBytes: number;
    }) => Promise<{ files: (SmallerVideo & { name: string })[] }>;
    /** Goes on sending while the app is in the background. */
    keepSending: (wish: { on: boolean }) => Done;
    openSettings: () => Done;
  }
>('VarnoPhotos');

/** The same for videos on Android. */
export const VarnoVideo = registerPlugin<VideoWork>('VarnoVideo');

/** A notice that keeps uploads alive, on Android. */
export const VarnoUpload = registerPlugin<{
  keep: (notice: { on: boolean; title: string; percent: number }) => Done;
}>('VarnoUpload');

/** The gallery, on Android. Phones that are too old for it fail with the code "OLD_ANDROID". */
export const VarnoSave = registerPlugin<{
  toGallery: (wish: { files: { path: string; name: string; mime: string }[] }) => Promise<{ saved: number }>;
}>('VarnoSave');

/**
 * What the phone does for the person outside of the pages: notifications with the words of a message, the share sheet,
 * shortcuts, Siri. `vavados`: a token and the name of each of their other organizations, by its id.
 */
export const VarnoShared = registerPlugin<
  Tells<{
    /** On iPhones. */
    siri: { kind: string; orgId?: string; conversationId: string; video?: boolean };
    /** On Android. */
    shared: {
      orgId?: string;
      conversationId?: string;
      text?: string;
      tooMany?: boolean;
      tooBig?: boolean;
      files?: { path: string; name: string; type: string }[];
    };
    /** A shortcut, on Android. */
    open: { path?: string; orgId?: string };
  }> & {
    setSession: (session: { token: string | null; server: string; me?: string; org?: string }) => Done;
    setVavados: (others: { vavados: Readonly<Record<string, { token: string; name: string }>> }) => Done;
    forget: () => Done;
    remember: (conversation: SuggestedConversation) => Done;
  }
>('VarnoShared');

/** `image`: the screen as it was, a JPEG as base64. */
export const VarnoShake = registerPlugin<
  Tells<{ shake: { image?: string } }> & { info: () => Promise<{ device: string }> }
>('VarnoShake');

/** Other apps, for calling, texting and the store. */
export const VarnoText = registerPlugin<{
  apps: (wish: { kind: ContactKind }) => Promise<{ apps: PhoneApp[] }>;
  /** Those of the schemes that some app opens. */
  canOpen: (wish: { schemes: readonly string[] }) => Promise<{ schemes: string[] }>;
  open: (wish: { kind: ContactKind; id: string; number: string }) => Promise<{ opened: boolean }>;
  openFirst: (wish: { urls: readonly string[] }) => Promise<{ opened: boolean }>;
  openUrl: (wish: { url: string }) => Promise<{ opened: boolean }>;
}>('VarnoText');

/** A screen that is plugged into the phone. */
export const VarnoDisplay = registerPlugin<
  Tells<{ display: { connected: boolean } }> & {
    status: () => Promise<{ connected: boolean }>;
    show: (slides: { key: string; fileUrl: string }) => Done;
    post: (wish: { message: unknown }) => Done;
    hide: () => Done;
    keepAwake: (wish: { on: boolean }) => Done;
  }
>('VarnoDisplay');

type CallEvent = { callId: string; orgId: string };

/**
 * Calls on the phone's own screens. A push of the kind `call` rings: on iPhones it comes over the token for calls, and
 * says who calls in `caller`, sealed with `callKey` (AES-256-GCM: 12 bytes nonce, 16 bytes tag, then the JSON text
 * `{ "name": … }`; key and text in base64url). Without the key it names nobody.
 */
export const VarnoCall = registerPlugin<
  Tells<{
    answer: CallEvent;
    incoming: CallEvent;
    openCall: CallEvent;
    ended: CallEvent & { declined?: boolean };
    micChanged: { on: boolean };
    audioLost: { callId: string };
    held: { callId: string; on: boolean };
    thermal: { state?: unknown };
    audioOutput: PhoneSound;
    lockScreen: { on: boolean };
    voipToken: { token?: string; callKey?: string };
  }> & {
    start: (call: PhoneCall & { name: string; video: boolean }) => Done;
    connected: (call: ConnectedPhoneCall) => Done;
    end: (call: { callId: string }) => Done;
    setHeld: (wish: { on: boolean; callId?: string }) => Done;
    setSpeaker: (wish: { on: boolean; auto: boolean }) => Done;
    setMic: (wish: { on: boolean }) => Done;
    ringback: (wish: { on: boolean }) => Done;
    thermal: () => Promise<{ state?: unknown }>;
    power: () => Promise<Readonly<Record<string, unknown>>>;
    audioOutput: () => Promise<PhoneSound>;
    pickAudioOutput: (wish: { id?: string }) => Done;
    micModes: () => Done;
    soundStats: () => Promise<Partial<PhoneSoundStats>>;
    reconnectAudio: () => Done;
    setOrientation: (wish: { lock: 'landscape' | 'portrait' | 'free' }) => Done;
    showOverLock: (wish: { on: boolean }) => Done;
    unlock: () => Done;
    callAlerts: () => Promise<Partial<CallAlerts>>;
    openCallAlerts: (wish: { what: 'notifications' | 'fullScreen' }) => Done;
    voipToken: () => Promise<{ token?: string; callKey?: string }>;
  }
>('VarnoCall');

export const VarnoScreen = registerPlugin<
  Tells<{ ended: unknown }> & {
    available: () => Promise<{ available: boolean }>;
    /** Joins the room at `url` with the phone's screen. Fails with the code "cancelled" when the person thinks better of it. */
    start: (room: { callId: string; url: string; token: string }) => Done;
    stop: () => Done;
  }
>('VarnoScreen');

/** Records meetings, also with the screen locked. Not every phone has it. */
export const VarnoRecorder = registerPlugin<
  Tells<{ piece: RecordedPiece & { meetingId: string }; interrupted: unknown }> & {
    start: (wish: { meetingId: string; firstSeq: number; pieceSeconds: number }) => Done;
    pause: () => Done;
    resume: () => Done;
    stop: () => Done;
    state: () => Promise<{ meetingId?: string | null; recording?: boolean; paused?: boolean }>;
    pieces: (wish: { meetingId: string }) => Promise<{ pieces: RecordedPiece[] }>;
    done: (piece: { meetingId: string; seq: number }) => Done;
  }
>('VarnoRecorder');

declare global {
  interface Window {
    /** Of iPhones: takes the colour behind the page, for the edges that the page does not reach. */
    webkit?: {
      messageHandlers?: {
        varnoBackground?: { postMessage: (colour: { r: number; g: number; b: number }) => void };
      };
    };
  }
}

/** Ends what a plugin tells, as soon as it has begun. */
export function endOf(listening: Promise<PluginListenerHandle>): () => void {
  const ignore = () => {};
  // A phone without the plugin tells nothing.
  listening.catch(ignore);
  return () => void listening.then((handle) => handle.remove()).catch(ignore);
}

/** For what nobody misses when it fails. */
export async function quietly(doing: Promise<unknown>): Promise<void> {
  await doing.catch(() => {});
}
