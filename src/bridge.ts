/**
 * What pages may ask of the main process. Whoever gets a script into a page could send any of these messages, so each
 * is checked for where it comes from, and its argument for what it is.
 */
import {
  app,
  desktopCapturer,
  type IpcMainEvent,
  type IpcMainInvokeEvent,
  ipcMain,
  type WebContents,
} from 'electron';
import type { AskChannels, ScreenSource, SendChannels, SignInResult } from '#shared/desktop-bridge.ts';
import { type SignInIntent, signInIntentOf } from '#shared/vocabulary/sign-in.ts';
import { signOut } from './api.ts';
import { fromApp } from './app-pages.ts';
import { cancelSignIn, connectMailbox, signIn } from './auth.ts';
import { registerDevice } from './push-device.ts';
import { chooseScreen } from './serve.ts';
import { canKeepSession, sessionToken } from './session.ts';
import { setBadge } from './system/badge.ts';
import { showPush } from './system/notify.ts';
import { mainWindow, open } from './windows/main-window.ts';
import {
  closePopups,
  fromPopup,
  popupDone,
  popupHold,
  popupResize,
  popupsRead,
  showPopups,
} from './windows/popup-window.ts';
import { OWN_TITLE_BAR, setTitleBar, titleBarColours } from './windows/title-bar.ts';

type Sender = IpcMainEvent | IpcMainInvokeEvent;

/** Any page of the app but the pop-up window's, which has channels of its own. */
const trusted = (sender: Sender) => fromApp(sender.senderFrame?.url) && !trustedPopup(sender);

const trustedPopup = ({ sender, senderFrame }: Sender) => fromPopup(sender.id, senderFrame?.url);

const isMainPage = (sender: Sender) => trusted(sender) && sender.sender === mainWindow()?.webContents;

/** From pressing "Sign out" until the server has ended the session, news still come. */
let isLeaving = false;

/** Whether somebody is there whom news may be shown to: what was asked for earlier may arrive after they left. */
const isSignedIn = () => !isLeaving && sessionToken() !== undefined;

type Answer<Channel extends keyof AskChannels> = ReturnType<AskChannels[Channel]>;

/** `refused` is what others than the app's pages get. */
const ASKED: {
  [Channel in keyof AskChannels]: {
    refused: Answer<Channel>;
    answer: (told: unknown, page: WebContents) => Promise<Answer<Channel>> | Answer<Channel>;
  };
} = {
  'varno:sign-in': {
    refused: { ok: false, canceled: false, message: 'Not allowed.' },
    answer: (intent, page) => signInFrom(page, signInIntentOf(intent)),
  },
  'varno:connect-mailbox': {
    refused: null,
    answer: (startUrl) => (typeof startUrl === 'string' ? connectMailbox(startUrl) : null),
  },
  'varno:sign-out': {
    refused: undefined,
    answer: () => {
      // Nobody else is to read them, however long the server takes.
      isLeaving = true;
      closePopups();
      return signOut().finally(() => {
        isLeaving = false;
        setBadge(0);
      });
    },
  },
  'varno:about': {
    refused: null,
    answer: async () => ({
      version: app.getVersion(),
      device: `${process.platform} ${process.getSystemVersion()}`,
      keepsSession: await canKeepSession(),
    }),
  },
  'varno:list-screens': { refused: [], answer: listScreens },
  'varno:choose-screen': {
    refused: undefined,
    answer: (sourceId) => chooseScreen(typeof sourceId === 'string' ? sourceId : undefined),
  },
};

const SENT: {
  [Channel in keyof SendChannels]: [by: (sender: Sender) => boolean, hear: (told: unknown) => void];
} = {
  'varno:cancel-sign-in': [trusted, cancelSignIn],
  'varno:notify': [trusted, (push) => isRecord(push) && isSignedIn() && void showPush(push, open)],
  'varno:badge': [trusted, (count) => typeof count === 'number' && setBadge(count)],
  'varno:title-bar': [
    (sender) => OWN_TITLE_BAR && isMainPage(sender),
    (told) => {
      const colours = titleBarColours(told);
      if (colours) setTitleBar(mainWindow(), colours);
    },
  ],
  'varno:popups': [trusted, (news) => isRecord(news) && isSignedIn() && showPopups(news)],
  'varno:popups-read': [trusted, popupsRead],
  'varno:popup-size': [trustedPopup, (height) => typeof height === 'number' && popupResize(height)],
  'varno:popup-open': [trustedPopup, (path) => isAppPath(path) && open(path)],
  'varno:popup-done': [trustedPopup, (id) => typeof id === 'string' && popupDone(id)],
  'varno:popup-hold': [trustedPopup, popupHold],
};

export function openChannels(): void {
  for (const [channel, { refused, answer }] of Object.entries(ASKED)) {
    ipcMain.handle(channel, (sender, told: unknown) =>
      trusted(sender) ? answer(told, sender.sender) : refused,
    );
  }
  for (const [channel, [by, hear]] of Object.entries(SENT)) {
    ipcMain.on(channel, (sender, told: unknown) => {
      if (by(sender)) hear(told);
    });
  }
  // The page stands still until this is answered.
  ipcMain.on('varno:own-title-bar', (sender) => {
    sender.returnValue = OWN_TITLE_BAR && isMainPage(sender);
  });
}

async function signInFrom(page: WebContents, intent: SignInIntent): Promise<SignInResult> {
  let isLoadedAnew = false;
  const notice = () => {
    isLoadedAnew = true;
  };
  page.once('did-navigate', notice);
  const result = await signIn(intent);
  page.off('did-navigate', notice);
  if (!result.ok) return result;
  void registerDevice();
  // Nothing of the page waits for the answer any more. Who only confirmed who they are may be at work in it.
  if (isLoadedAnew && intent !== 'reauth' && !page.isDestroyed()) page.reload();
  return result;
}

async function listScreens(): Promise<ScreenSource[]> {
  const sources = await desktopCapturer.getSources({
    types: ['screen', 'window'],
    thumbnailSize: { width: 320, height: 180 },
  });
  return sources.map(({ id, name, thumbnail }) => ({
    id,
    name,
    kind: id.startsWith('screen') ? 'screen' : 'window',
    thumb: thumbnail.toDataURL(),
  }));
}

const isRecord = (told: unknown): told is object => typeof told === 'object' && told !== null;

const isAppPath = (path: unknown): path is string =>
  typeof path === 'string' && path.length <= 500 && /^\/app([/?#]\S*)?$/.test(path);
