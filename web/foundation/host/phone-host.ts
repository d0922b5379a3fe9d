import type { Conversation } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import type { ContactKind } from '../contact/calling-apps.ts';
import type { PhoneCalls } from './phone-calls.ts';
import type { PhoneDisplay } from './phone-display.ts';

/** What the phone app gives its pages, installed before the first screen. */
export type NativeHost = {
  platform: 'ios' | 'android';
  signIn: (intent: SignInIntent) => Promise<void>;
  /** Ends with the page loaded anew. */
  signOut: () => Promise<void>;
  openStream: (path: string) => PhoneStream;
  /** For problem reports: the app's version and the name of the phone. */
  about: () => Promise<{ version: string; device: string }>;
  /** A page-local address with the same bytes as an `/api/` address. */
  localUrl: (address: string) => Promise<string>;
  /** The same for sounds and videos, which may also play from the server. */
  mediaUrl?: (address: string) => Promise<string>;
  /** Offers a stored file through the system's share sheet. */
  openFile: (address: string, name: string) => Promise<void>;
  /** The business phone apps beside this one, and opening one with a number (a `tel:` address). */
  texting?: {
    apps: (kind: ContactKind) => Promise<PhoneApp[]>;
    open: (kind: ContactKind, app: PhoneApp, tel: string) => Promise<boolean>;
  };
  /** The same for a file of the page's own. */
  shareLocal: (file: File) => Promise<void>;
  /**
   * Saves files to the gallery and answers how many, or offers them through the share sheet and answers nothing.
   * `onProgress` hears before each file, and at the end.
   */
  saveAll: (
    files: readonly { url: string; name: string; mime: string }[],
    onProgress: (done: number, total: number) => void,
  ) => Promise<number | undefined>;
  /** Keeps a sound or video that was played, so that it plays again without the network. */
  keepMedia: (address: string, extension: string) => Promise<void>;
  /** The system's own way to draw on a file, where it has one. Nothing comes back when nothing was drawn. */
  markUp?: (address: string, name: string) => Promise<File | undefined>;
  /** The system suggests the conversation whenever somebody shares something. */
  remember?: (conversation: SuggestedConversation) => Promise<void>;
  /** Whether the phone shows the app's notifications. */
  pushPermission?: () => Promise<PushPermission>;
  /** Asks the person for them, and registers the phone with the server. */
  askForPush?: () => Promise<void>;
  /**
   * Opens a mail provider's page in the app's own browser and finishes when that comes back. Answers the query for the
   * mailboxes page, or nothing when the person closed the browser.
   */
  connectMailbox?: (startUrl: string) => Promise<Record<string, string> | undefined>;
  /** The same for other consents: answers what the provider said, as it came back. */
  askConsent?: (startUrl: string) => Promise<Record<string, string> | undefined>;
  /** The newest photos and videos of the phone, at most 24. `mayAsk`: it may ask the person for access now. */
  recentPhotos?: (mayAsk: boolean) => Promise<{ access: PhotoAccess; photos: readonly RecentPhoto[] }>;
  /** Those of them as files. Videos that stay larger than `maxVideoBytes` come back by name only. */
  loadPhotos?: (
    ids: readonly string[],
    how: { maxVideoBytes: number; onProgress: (progress: PhoneProgress) => void },
  ) => Promise<{ files: readonly File[]; tooLarge: readonly { name: string; size: number }[] }>;
  /** Ends what `loadPhotos` is doing. */
  cancelVideo?: () => void;
  /** The phone's own settings of this app. */
  openSettings?: () => void;
  /** Calls show on the phone's own screens, too. */
  calls?: PhoneCalls;
  /** Slides show on a second screen. */
  display?: PhoneDisplay;
  shrinkVideo?: (video: File, how: ShrinkVideo) => Promise<{ file?: File; size: number }>;
  /** Uploads go on while the app is in the background. */
  keepSending: (uploads: { active: number; percent: number }) => Promise<void>;
  /** Opens an address in a browser inside the app. Fails when that does not open. */
  openExternal: (address: string) => Promise<void>;
  /** The number of the installed build; null where the phone does not tell. */
  appBuild: () => Promise<string | null>;
  /** Opens the app's page in the store. Answers whether anything opened. */
  openStore: (address: string) => Promise<boolean>;
  /** Where people delete their account: not from the phone. */
  deleteAccountUrl: null;
  recorder?: PhoneRecorder;
};

/** Records a meeting, also with the screen locked. Each `on…` returns what ends it. */
export type PhoneRecorder = {
  start: (meeting: { meetingId: string; firstSeq: number; pieceSeconds: number }) => Promise<unknown>;
  pause: () => Promise<unknown>;
  resume: () => Promise<unknown>;
  stop: () => Promise<unknown>;
  state: () => Promise<{ meetingId: string | null; recording: boolean; paused: boolean }>;
  pieces: (meetingId: string) => Promise<readonly RecordedPiece[]>;
  read: (piece: RecordedPiece) => Promise<Blob>;
  /** The phone may forget the piece. */
  done: (meetingId: string, seq: number) => Promise<unknown>;
  onPiece: (listener: (piece: RecordedPiece) => void) => () => void;
  onInterrupted: (listener: () => void) => () => void;
};

/** `path`: on the phone. */
export type RecordedPiece = { seq: number; seconds: number; path: string; type: string };

export type PhoneApp = { id: string; name: string };

export type PhotoAccess = 'full' | 'limited' | 'prompt' | 'denied';

/** `thumb`: the address of a small picture. */
export type RecentPhoto = { id: string; thumb: string; video: boolean; seconds?: number };

export type PushPermission = 'granted' | 'denied' | 'prompt';

/** `people`: the others in it. */
export type SuggestedConversation = Pick<Conversation, 'title' | 'kind'> & {
  orgId?: string;
  conversationId: string;
  people: readonly NamedPerson[];
};

/** No file comes back when even the small copy is larger than `maxBytes`. */
export type ShrinkVideo = {
  maxBytes: number;
  startMs?: number;
  endMs?: number;
  signal: AbortSignal;
  onProgress: (progress: PhoneProgress) => void;
};

export type PhoneProgress = {
  item: number;
  items: number;
  stage: 'download' | 'copy' | 'send' | 'shrink';
  fraction: number;
};

/** A stream of server-sent events that reconnects by itself. */
export type PhoneStream = {
  onopen: (() => void) | null;
  onerror: (() => void) | null;
  addEventListener: (type: string, listener: (event: { data: string }) => void) => void;
  close: () => void;
};
