/**
 * All that pages and the main process of the desktop app tell each other: each channel with its arguments and its
 * answer. The main process cannot rely on any of it: what pages send is checked there before it is used.
 */
import type { PushPayload } from './records/live-events.ts';
import type { PopupCard, PopupPrefs } from './records/popups.ts';
import type { SignInIntent } from './vocabulary/sign-in.ts';

/** A page asks and waits for the answer. */
export type AskChannels = {
  'varno:sign-in': (intent: SignInIntent) => SignInResult;
  /** Asks for a mail provider's consent in the system browser; nothing when it ended without an answer. */
  'varno:connect-mailbox': (startUrl: string) => Record<string, string> | null;
  'varno:sign-out': () => void;
  'varno:about': () => AboutApp | null;
  'varno:list-screens': () => ScreenSource[];
  /** What the next screen share may capture; null takes the choice back. */
  'varno:choose-screen': (sourceId: string | null) => void;
};

/** A page asks and stands still until the answer is there: for what the first picture depends on. */
export type SyncChannels = {
  /** Whether the page draws the main window's title bar. */
  'varno:own-title-bar': () => boolean;
};

/** A page tells the main process. */
export type SendChannels = {
  /** Ends a waiting sign-in and a waiting mailbox consent as cancelled. */
  'varno:cancel-sign-in': () => void;
  'varno:notify': (push: PushPayload) => void;
  'varno:badge': (count: number) => void;
  'varno:title-bar': (colours: TitleBarColours) => void;
  'varno:popups': (news: Popups) => void;
  /** The person has read these somewhere else. */
  'varno:popups-read': (notificationIds: string[]) => void;
  // Only from the pop-up window:
  'varno:popup-size': (height: number) => void;
  'varno:popup-open': (path: string) => void;
  /** A card was closed, opened or answered. */
  'varno:popup-done': (notificationId: string) => void;
  /** Somebody writes in these: newer cards do not push them away. */
  'varno:popup-hold': (notificationIds: string[]) => void;
};

/** The main process tells a page. */
export type PageChannels = {
  /** `organizationId`: the one in which that is to be found, where it may be another than the one at work there. */
  'varno:open': (path: string, organizationId?: string) => void;
  'varno:signed-out': () => void;
  'varno:popup-cards': (shown: Popups) => void;
  /** A file that was being saved broke off. */
  'varno:download-failed': (name: string) => void;
};

type Ask<Channel extends keyof AskChannels> = (
  ...told: Parameters<AskChannels[Channel]>
) => Promise<ReturnType<AskChannels[Channel]>>;

/** `window.varnoDesktop`, there before a page's first script. */
export type DesktopBridge = {
  /** Pages of an older app have no pop-up window: there it is missing. */
  bridgeVersion: number;
  platform: DesktopPlatform;
  signIn: Ask<'varno:sign-in'>;
  cancelSignIn: SendChannels['varno:cancel-sign-in'];
  connectMailbox: Ask<'varno:connect-mailbox'>;
  signOut: Ask<'varno:sign-out'>;
  about: Ask<'varno:about'>;
  notify: SendChannels['varno:notify'];
  setBadge: SendChannels['varno:badge'];
  /** Takes the function that opens a path in the page, and hands it those that came before. */
  onOpen: (open: PageChannels['varno:open']) => void;
  /** Takes the function that tells the person. */
  onDownloadFailed: (tell: PageChannels['varno:download-failed']) => void;
  listScreens: Ask<'varno:list-screens'>;
  chooseScreen: Ask<'varno:choose-screen'>;
  showPopups: (cards: PopupCard[], prefs: PopupPrefs) => void;
  popupsRead: SendChannels['varno:popups-read'];
  /** Every call adds a listener. */
  onPopupCards: (show: PageChannels['varno:popup-cards']) => void;
  popupResize: SendChannels['varno:popup-size'];
  popupOpen: SendChannels['varno:popup-open'];
  popupDone: SendChannels['varno:popup-done'];
  popupHold: SendChannels['varno:popup-hold'];
  ownTitleBar: boolean;
  setTitleBar: SendChannels['varno:title-bar'];
};

export type DesktopPlatform = 'mac' | 'windows' | 'linux';

/** `message` is meant for the person; pages do not show it when the person cancelled. */
export type SignInResult = { ok: true } | { ok: false; canceled: boolean; message: string };

type AboutApp = {
  version: string;
  /** The operating system and its version. */
  device: string;
  /** Whether the person stays signed in when the app is closed. */
  keepsSession: boolean;
};

/** A screen or window that can be shared. */
export type ScreenSource = { id: string; name: string; kind: 'screen' | 'window'; thumb: string };

/** `color` is behind the system's window buttons, `symbolColor` that of their signs. */
export type TitleBarColours = { color: string; symbolColor: string };

export type Popups = { cards: PopupCard[]; prefs: PopupPrefs };
