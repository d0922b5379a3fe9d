/*
 * Checks which senders and arguments the bridge's channels accept. A fake ipcMain keeps the
 * handlers in a map when openChannels runs once at load, and tell then calls one directly with a
 * made-up sender and address. The cases look at the answer or at the calls that reached the mocked
 * modules. They share those mocks, so the recorded calls and the pop-up switch are reset before
 * each case.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { forwardWith } from './api.ts';
import { openChannels } from './bridge.ts';
import { saveSession } from './session.ts';

type Hear = (sender: object, told?: unknown) => unknown;

/**
 * Vitest lifts vi.mock above the imports, so what its factories use has to exist by then.
 */
const { channels, openExternal, open, setBadge, chooseScreen, setTitleBar, showPopups, page, isPopup } =
  vi.hoisted(() => ({
    channels: new Map<string, Hear>(),
    openExternal: vi.fn(),
    open: vi.fn(),
    setBadge: vi.fn(),
    chooseScreen: vi.fn(),
    setTitleBar: vi.fn(),
    showPopups: vi.fn(),
    page: { id: 1 },
    isPopup: { value: false },
  }));
vi.mock('electron', () => ({
  ipcMain: {
    handle: (channel: string, hear: Hear) => channels.set(channel, hear),
    on: (channel: string, hear: Hear) => channels.set(channel, hear),
  },
  shell: { openExternal },
}));
// The bridge compares the sender with this webContents by identity, so it has to be the same
// object that tell sends by default.
vi.mock('./windows/main-window.ts', () => ({ open, mainWindow: () => ({ webContents: page }) }));
vi.mock('./system/badge.ts', () => ({ setBadge }));
vi.mock('./serve.ts', () => ({ chooseScreen }));
// The real titleBarColours stays, so the colours below go through the real check. With
// OWN_TITLE_BAR false, the bridge would refuse every title-bar message.
vi.mock('./windows/title-bar.ts', async (original) => ({
  ...(await original<object>()),
  OWN_TITLE_BAR: true,
  setTitleBar,
}));
vi.mock('./windows/popup-window.ts', () => ({
  fromPopup: () => isPopup.value,
  popupHold: () => {},
  popupsRead: () => {},
  closePopups: () => {},
  showPopups,
}));

openChannels();
beforeEach(() => {
  vi.clearAllMocks();
  isPopup.value = false;
});

const APP = 'app://varno/app';

/** What a page at this address gets for a message. */
function tell(channel: string, told?: unknown, url = APP, sender: object = page) {
  const event = { sender, senderFrame: { url }, returnValue: undefined as unknown };
  const answer = channels.get(channel)?.(event, told);
  // Handlers registered with "on" return nothing and may answer through returnValue. A refusal of
  // null is not undefined, so it comes back as it is.
  return answer === undefined ? event.returnValue : answer;
}

it.each(['https://evil.example/app', 'app://varno.evil.example/', ''])(
  'a page at "%s" gets nothing',
  (url) => {
    expect(tell('varno:sign-in', 'login', url)).toEqual({
      ok: false,
      canceled: false,
      message: 'Not allowed.',
    });
    expect(tell('varno:connect-mailbox', 'https://provider.example', url)).toBeNull();
    expect(tell('varno:about', undefined, url)).toBeNull();
    expect(tell('varno:list-screens', undefined, url)).toEqual([]);
    expect(tell('varno:own-title-bar', undefined, url)).toBe(false);
    tell('varno:badge', 3, url);
    tell('varno:choose-screen', 'screen:1:0', url);
    for (const spy of [openExternal, setBadge, chooseScreen]) expect(spy).not.toHaveBeenCalled();
  },
);

it('a page and the pop-up window each have their own channels', () => {
  tell('varno:popup-open', '/app/inbox');
  expect(open).not.toHaveBeenCalled();
  isPopup.value = true;
  tell('varno:popup-open', '/app/inbox');
  expect(open).toHaveBeenCalledWith('/app/inbox');
  // The address is still the app's, but trusted leaves out the pop-up window, so the badge is
  // dropped.
  tell('varno:badge', 3);
  expect(setBadge).not.toHaveBeenCalled();
});

// After "/app" only "/", "?", "#" or the end may follow. The long path has 5 + 496 = 501
// characters, one over the limit. The array would turn into "/app" in the pattern's test, so only
// the check for a string stops it.
it.each([
  ['/app', true],
  ['/app/chat/123#msg-9', true],
  ['/app?view=mine', true],
  ['/settings', false],
  ['/application', false],
  ['/app/ x', false],
  [`/app/${'a'.repeat(496)}`, false],
  [['/app'], false],
])('the pop-up window opens %j: %s', (path, isOpened) => {
  isPopup.value = true;
  tell('varno:popup-open', path);
  expect(open).toHaveBeenCalledTimes(isOpened ? 1 : 0);
});

it('only the main window’s page has a title bar to draw', () => {
  const colours = { color: '#ffffff', symbolColor: '#000000' };
  expect(tell('varno:own-title-bar')).toBe(true);
  expect(tell('varno:own-title-bar', undefined, 'app://varno/present-window/1', { id: 2 })).toBe(false);
  // Each of these two messages fails on one thing: good colours from another page, then bad
  // colours from the right one.
  tell('varno:title-bar', colours, APP, { id: 2 });
  tell('varno:title-bar', { color: 'red', symbolColor: 'url(x)' });
  expect(setTitleBar).not.toHaveBeenCalled();
  tell('varno:title-bar', colours);
  expect(setTitleBar).toHaveBeenCalledOnce();
});

it('no card comes any more once somebody leaves, however long the server takes', async () => {
  // Held open, so that cards can be sent while the server has not yet ended the session.
  const ended = Promise.withResolvers<Response>();
  forwardWith({ apiSession: { fetch: () => ended.promise }, deviceId: () => '', afterSwitch: () => {} });
  await saveSession('held');
  tell('varno:popups', {});
  expect(showPopups).toHaveBeenCalledOnce();
  const left = tell('varno:sign-out');
  tell('varno:popups', {});
  ended.resolve(new Response());
  await left;
  // By now isLeaving is false again, so these cards are kept back only if the session token is
  // gone.
  tell('varno:popups', {});
  expect(showPopups).toHaveBeenCalledOnce();
});

it('an argument of another type changes nothing, but takes a chosen screen back', () => {
  tell('varno:badge', '3');
  expect(setBadge).not.toHaveBeenCalled();
  tell('varno:choose-screen', null);
  expect(chooseScreen).toHaveBeenCalledWith(undefined);
});
