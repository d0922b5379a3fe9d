/**
 * The page's side of the bridge, loaded into every page that the app opens. It runs isolated from the page's own
 * scripts, which get no more of it than `window.varnoDesktop`.
 */
import { contextBridge, ipcRenderer } from 'electron';
import type {
  AskChannels,
  DesktopBridge,
  DesktopPlatform,
  PageChannels,
  Popups,
  SendChannels,
  SyncChannels,
} from '#shared/desktop-bridge.ts';

/**
 * Binds a channel's name and gives back the function that the page calls. The promise brings what
 * the main process's handler answers, or its refused value.
 */
const ask =
  <Channel extends keyof AskChannels>(channel: Channel) =>
  (...told: Parameters<AskChannels[Channel]>): Promise<ReturnType<AskChannels[Channel]>> =>
    ipcRenderer.invoke(channel, ...told);

/**
 * Nothing comes back: a message that the main process refuses is dropped without a word to the
 * page.
 */
const send =
  <Channel extends keyof SendChannels>(channel: Channel) =>
  (...told: Parameters<SendChannels[Channel]>): void =>
    ipcRenderer.send(channel, ...told);

/**
 * Blocks the page until the main process sets returnValue, so openChannels has to run before a
 * page loads.
 */
const askNow = <Channel extends keyof SyncChannels>(channel: Channel): unknown =>
  ipcRenderer.sendSync(channel);

function listen<Channel extends keyof PageChannels>(
  channel: Channel,
  hear: (...told: Parameters<PageChannels[Channel]>) => void,
): void {
  // The event is left out, so a page's callback gets the data alone. Each call adds a listener and
  // replaces none.
  ipcRenderer.on(channel, (_event, ...told) => hear(...(told as Parameters<PageChannels[Channel]>)));
}

let navigate: PageChannels['varno:open'] | undefined;
/** What came before the page could open it. */
const waiting: Parameters<PageChannels['varno:open']>[] = [];

listen('varno:open', (...place) => {
  if (navigate) navigate(...place);
  else waiting.push(place);
});
// The page's scripts share the DOM with this isolated one, so an event on the window reaches them
// without a callback being handed over.
listen('varno:signed-out', () => {
  const page = globalThis as unknown as EventTarget;
  page.dispatchEvent(new Event('varno:signed-out'));
});

let tellFailedDownload: PageChannels['varno:download-failed'] | undefined;
listen('varno:download-failed', (name) => tellFailedDownload?.(name));

/** The newest, for a page that asks for them only after they came. */
let cards: Popups | undefined;
// Listens from the start, whether or not the page has asked for cards yet.
listen('varno:popup-cards', (shown) => {
  cards = shown;
});

const PLATFORMS: Partial<Record<string, DesktopPlatform>> = { darwin: 'mac', win32: 'windows' };

const showPopups = send('varno:popups');

const bridge: DesktopBridge = {
  bridgeVersion: 2,
  platform: PLATFORMS[process.platform] ?? 'linux',
  signIn: ask('varno:sign-in'),
  cancelSignIn: send('varno:cancel-sign-in'),
  connectMailbox: ask('varno:connect-mailbox'),
  signOut: ask('varno:sign-out'),
  about: ask('varno:about'),
  notify: send('varno:notify'),
  setBadge: send('varno:badge'),
  onOpen: (open) => {
    navigate = open;
    // splice(0) empties the list as it hands the places over, so a second call of onOpen does not
    // open them again.
    for (const place of waiting.splice(0)) open(...place);
  },
  onDownloadFailed: (tell) => {
    tellFailedDownload = tell;
  },
  listScreens: ask('varno:list-screens'),
  chooseScreen: ask('varno:choose-screen'),
  // The handlers in the main process take one argument, so both values travel in one object.
  showPopups: (cards, prefs) => showPopups({ cards, prefs }),
  popupsRead: send('varno:popups-read'),
  onPopupCards: (show) => {
    listen('varno:popup-cards', show);
    // Cards that came before this call would otherwise stay unseen until the next ones.
    if (cards) show(cards);
  },
  popupResize: send('varno:popup-size'),
  popupOpen: send('varno:popup-open'),
  popupDone: send('varno:popup-done'),
  popupHold: send('varno:popup-hold'),
  ownTitleBar: askNow('varno:own-title-bar') === true,
  setTitleBar: send('varno:title-bar'),
};

contextBridge.exposeInMainWorld('varnoDesktop', bridge);
