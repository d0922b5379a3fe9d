/** A small app that uses what the runtime must do right. */
import { join } from 'node:path';
import {
  app,
  BrowserWindow,
  clipboard,
  desktopCapturer,
  ipcMain,
  Menu,
  Notification,
  nativeImage,
  protocol,
  safeStorage,
  session,
  Tray,
} from 'electron';

/**
 * The inline script runs while the page is parsed, so `firstSeen` tells whether the bridge was
 * there before the page's own code. Without Node in the page, its second value is
 * `undefinedundefined`.
 */
const PAGE = `<!doctype html><title>Example</title>
<script>
  firstSeen = { bridge: typeof example?.ask, node: typeof require + typeof process };
</script>
<h1>Example</h1>
<a href="https://example.com/out">Out</a>
<a href="/away">Away</a>
<a href="/elsewhere" target="_blank">Another window</a>
<a href="mailto:ann@example.com">Write</a>
<input aria-label="Field" value="some text">`;

/**
 * A log in order of events, which pages read over the `seen` channel. Tests compare it whole, so a
 * further entry changes what they have to expect.
 */
const seen: unknown[] = [];
const webPreferences = { preload: join(import.meta.dirname, 'preload.cjs') };

// Has to run before the app is ready. `standard` makes relative addresses such as /away resolve,
// and `secure` gives the pages what browsers keep for secure origins, such as `mediaDevices`.
protocol.registerSchemesAsPrivileged([{ scheme: 'app', privileges: { standard: true, secure: true } }]);
// A second process does not get the lock and quits. The first one then receives its arguments, of
// which the last is logged.
if (!app.requestSingleInstanceLock()) app.quit();
app.on('second-instance', (_event, argv) => {
  seen.push(['second start', argv.at(-1)]);
});
// Registered before the first window is made, so that it and the windows opened from it get these
// handlers.
app.on('web-contents-created', (_event, contents) => {
  contents.setWindowOpenHandler(({ url }) => {
    seen.push(['asked to open', url]);
    // A denied `window.open` returns null to the page. An allowed window gets the same preload
    // script, and so the same bridge.
    if (!url.endsWith('/allowed')) return { action: 'deny' };
    return { action: 'allow', overrideBrowserWindowOptions: { webPreferences } };
  });
  contents.on('context-menu', (_event, { isEditable, selectionText, linkURL }) => {
    const copy = { label: 'Copy address', click: () => clipboard.writeText(linkURL) };
    // Right-clicking the field with its text selected gives “true some text”. With the separator
    // the menu has four entries.
    const about = { label: `${isEditable} ${selectionText}`, enabled: false };
    Menu.buildFromTemplate([copy, { type: 'separator' }, about, { role: 'selectAll' }]).popup();
  });
  contents.on('will-navigate', (event) => {
    if (event.url.startsWith('app://varno/')) return;
    event.preventDefault();
    seen.push(['stopped', event.url]);
  });
  // /away passes the check above, being an address of the app, and is caught here when it
  // redirects to example.com. Redirects are stopped wherever they lead.
  contents.on('will-redirect', (event) => {
    event.preventDefault();
    seen.push(['stopped on the way', event.url]);
  });
  contents.on('before-input-event', (event, { key }) => {
    // Typing “axb” leaves “ab”.
    if (key === 'x') event.preventDefault();
  });
});

await app.whenReady();

/** Counts for as long as somebody listens. */
function count(): Response {
  let timer: NodeJS.Timeout;
  let last = 0;
  // Sends `data: 1`, `data: 2` and so on, 20 ms apart, each closed by the blank line that ends an
  // event. `cancel` runs when the reader goes, and must stop the timer, as a cancelled stream
  // takes no more chunks.
  const body = new ReadableStream({
    start: (stream) => {
      timer = setInterval(() => {
        last += 1;
        stream.enqueue(new TextEncoder().encode(`data: ${last}\n\n`));
      }, 20);
    },
    cancel: () => {
      clearInterval(timer);
      seen.push('listener gone');
    },
  });
  return new Response(body, { headers: { 'content-type': 'text/event-stream' } });
}

protocol.handle('app', async (request) => {
  const { pathname } = new URL(request.url);
  if (pathname === '/count') return count();
  // The request's body is passed on as a stream, and the header shows the address as the handler
  // received it.
  if (pathname === '/echo') return new Response(request.body, { headers: { 'x-asked': request.url } });
  if (pathname === '/away') return Response.redirect('https://example.com/away');
  if (pathname === '/broken') throw new Error('broken');
  return new Response(PAGE, { headers: { 'content-type': 'text/html' } });
});
// Both have to hold: the permission is one of the two, and the page is the app's own. Geolocation
// is refused even there.
session.defaultSession.setPermissionRequestHandler((contents, permission, answer) => {
  answer(['media', 'display-capture'].includes(permission) && contents.getURL().startsWith('app://varno/'));
});
session.defaultSession.setDisplayMediaRequestHandler((_request, answer) => {
  // Takes the first screen without asking; with no screen the empty answer gives the page nothing
  // to share.
  void desktopCapturer.getSources({ types: ['screen'] }).then(([video]) => answer(video ? { video } : {}));
});
ipcMain.handle('ask', (event, value) => ({ value, from: event.senderFrame?.url }));
ipcMain.handle('seen', () => seen);
// `sendSync` blocks the page until `returnValue` is set.
ipcMain.on('ask-at-once', (event, value) => {
  event.returnValue = value;
});

const window = new BrowserWindow({ webPreferences });
// Closing only hides the window, so its page goes on running behind the tray.
window.on('close', (event) => {
  event.preventDefault();
  window.hide();
});
// Without this the listener above would also stop the windows from closing on quit, and the app
// would never end.
app.on('before-quit', () => window.removeAllListeners('close'));

/**
 * One pixel of a bitmap takes four bytes.
 */
const tray = new Tray(nativeImage.createFromBitmap(Buffer.alloc(4), { width: 1, height: 1 }));
tray.setToolTip('Example');
tray.on('click', () => window.show());
const menu = Menu.buildFromTemplate([
  { label: 'Show', click: () => window.show() },
  { type: 'separator' },
  { label: 'Loud', type: 'checkbox', checked: true },
  { role: 'quit', accelerator: 'CmdOrCtrl+Shift+Q' },
]);
tray.setContextMenu(menu);
// The tray's menu also stands under File, which brings its shortcut for quitting into the window.
Menu.setApplicationMenu(Menu.buildFromTemplate([{ label: 'File', submenu: menu }, { role: 'editMenu' }]));
app.setBadgeCount(3);

const notification = new Notification({ title: 'News', body: 'There is some.' });
notification.on('click', () => seen.push('read the news'));
notification.show();
// Logged only where a keyring is at hand, and only after the text went through encryption and
// back.
if (safeStorage.isEncryptionAvailable()) {
  seen.push(safeStorage.decryptString(safeStorage.encryptString('a secret')));
}

// Awaited, so that the preload script is listening by the time the news is sent.
await window.loadURL('app://varno/start?x=1#y');
window.webContents.send('news', 'loaded');
