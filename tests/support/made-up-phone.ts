/**
 * A made-up phone beneath Capacitor's own bridge: it records what pages tell it, answers, and plays what happens on it. It
 * has a safe, a folder of files and a push service; all else answers nothing unless a test says what. Browser tests get one
 * with `openPhone` (phone.ts), unit tests with `installPhone` (web/shell/phone/testing.ts).
 */

export type Platform = 'ios' | 'android';
/**
 * `callbackId` ties an answer to its call; for `addListener` it also names the listener, and its
 * events go out under it.
 */
export type PhoneCall = {
  pluginId: string;
  methodName: string;
  callbackId: string;
  options: Record<string, unknown>;
};
/** By plugin and method: `{ 'VarnoAuth.signIn': ({ url }) => … }`. A thrown `{ message, code }` is the plugin's failure. */
export type PhoneAnswers = Record<string, (options: never) => unknown>;

/**
 * Method names stand in one string, parted by single spaces, and `makePhone` splits them for the
 * headers. A method listed here without an answer of its own succeeds with an empty object.
 */
const METHODS: Readonly<Record<string, string>> = {
  App: 'getInfo getState minimizeApp',
  Browser: 'open close',
  Filesystem: 'writeFile appendFile readFile deleteFile rmdir readdir stat rename downloadFile',
  Keyboard: 'hide setResizeMode',
  PushNotifications:
    'register unregister checkPermissions requestPermissions removeAllDeliveredNotifications',
  SecureStorage: 'internalGetItem internalSetItem internalRemoveItem',
  Share: 'share',
  VarnoCall:
    'start connected end setHeld setSpeaker setMic ringback thermal power audioOutput pickAudioOutput micModes soundStats reconnectAudio setOrientation showOverLock unlock callAlerts openCallAlerts voipToken',
  VarnoDisplay: 'status show post hide keepAwake',
  VarnoScreen: 'available start stop',
  VarnoShake: 'info',
  VarnoShared: 'setSession setVavados forget remember',
  VarnoText: 'apps canOpen open openFirst openUrl',
};
/**
 * These are added to `METHODS` by plugin name. An entry with the same name as one there would
 * replace its whole list and not extend it.
 */
const ONLY: Readonly<Record<Platform, typeof METHODS>> = {
  ios: {
    VarnoAuth: 'signIn',
    VarnoMarkup: 'edit',
    VarnoPhotos: 'recent load receive shrink cancel keepSending openSettings',
  },
  android: { VarnoSave: 'toGallery', VarnoUpload: 'keep', VarnoVideo: 'receive shrink cancel' },
};

/** Only phones of tests that say what it answers. */
const RECORDER = { VarnoRecorder: 'start pause resume stop state pieces done' };

/** What runs in the page before anything else. `toPhone` is there already; Capacitor's bridge follows. */
export function preparePage(platform: Platform, headers: object[]): void {
  const phone = window as unknown as {
    toPhone: (call: object) => Promise<object | undefined>;
    Capacitor: { PluginHeaders: object[]; fromNative?: (answer: object) => void };
  };
  phone.Capacitor = { PluginHeaders: headers };
  const postMessage = (call: object | string) => {
    // Takes an object as well as JSON text, so that one function can serve under the names of both
    // platforms.
    const sent = typeof call === 'string' ? (JSON.parse(call) as object) : call;
    // `fromNative` is looked up only when the answer is there, because the bridge adds it after
    // this function has run. Calls without an answer, such as `addListener`, end here.
    void phone.toPhone(sent).then((answer) => answer && phone.Capacitor.fromNative?.(answer));
  };
  // Has to go out before the page adds listeners: `take` forgets all listeners when it gets this.
  postMessage({ pluginId: 'new page' });
  const background = { postMessage: (options: object) => postMessage({ pluginId: 'background', options }) };
  const messageHandlers = { bridge: { postMessage }, varnoBackground: background };
  Object.assign(
    window,
    { WEBVIEW_SERVER_URL: location.origin },
    platform === 'ios' ? { webkit: { messageHandlers } } : { androidBridge: { postMessage } },
  );
}

export type MadeUpPhone = ReturnType<typeof makePhone>;

/**
 * Everything the phone knows lives in this closure, so files, safe and waiting events outlast a
 * reload of the page. Calls come in through `take`; events leave through `tell` and whatever
 * `connect` was given.
 */
export function makePhone(platform: Platform, answers: PhoneAnswers = {}) {
  const calls: PhoneCall[] = [];
  /** By path, as base64. */
  const files = new Map<string, { data: string; mtime: number }>();
  const safe = new Map<string, string>();
  // `App.getState` and the push registration read this when they are asked, so a test can change
  // it while the page runs.
  const state = { isActive: true, pushToken: crypto.randomUUID() as string };
  let listening: PhoneCall[] = [];
  let send: (answer: object) => unknown = () => {};
  // Counts writes in place of real time: the first file gets an `mtime` of 1, the next 2. Later
  // writes are newer even within one millisecond.
  let clock = 0;

  // Replaces the whole file. Appending decodes both parts before it comes here, because base64
  // with padding cannot be joined as text: `YQ==` and `Yg==` become `YWI=`.
  const put = ({ path, data }: { path: string; data: string }) => {
    clock += 1;
    files.set(path, { data, mtime: clock });
    return { uri: `file:///phone/${path}` };
  };
  const about = (path: string) => {
    const file = files.get(path);
    // A plain object, not an `Error`: `take` hands it to the page as the plugin's failure.
    if (!file) throw { message: 'There is no such file.' };
    // The size is that of the decoded bytes: `AAEC` has four characters and a size of 3.
    const size = atob(file.data).length;
    return {
      name: path.split('/').at(-1),
      type: 'file',
      size,
      mtime: file.mtime,
      uri: `file:///phone/${path}`,
    };
  };
  // The slash keeps out neighbours with a similar name: `a` finds `a/b` and `a/b/c`, but not
  // `ab/c`.
  const inFolder = (path: string) => [...files.keys()].filter((name) => name.startsWith(`${path}/`));

  // Answers for calls that the test has not answered itself. They work on the same files, safe and
  // state that the test gets back.
  const usual: PhoneAnswers = {
    'App.getState': () => ({ isActive: state.isActive }),
    'App.getInfo': () => ({ version: '1.4.0', build: '41' }),
    'Filesystem.writeFile': put,
    'Filesystem.appendFile': ({ path, data }: { path: string; data: string }) =>
      put({ path, data: btoa(atob(files.get(path)?.data ?? '') + atob(data)) }),
    'Filesystem.readFile': ({ path, offset, length }: { path: string; offset: number; length: number }) => ({
      data: btoa(
        atob(files.get(path.replace('file:///phone/', ''))?.data ?? '').slice(offset, offset + length),
      ),
    }),
    'Filesystem.stat': ({ path }: { path: string }) => about(path),
    'Filesystem.readdir': ({ path }: { path: string }) => ({ files: inFolder(path).map(about) }),
    'Filesystem.deleteFile': ({ path }: { path: string }) => void files.delete(path),
    'Filesystem.rmdir': ({ path }: { path: string }) => inFolder(path).forEach((name) => files.delete(name)),
    'Filesystem.rename': ({ from, to }: { from: string; to: string }) => {
      // Goes through `put`, so the renamed file also counts as the newest. The old entry has to be
      // read before it is deleted.
      put({ path: to, data: files.get(from)?.data ?? '' });
      files.delete(from);
    },
    'Filesystem.downloadFile': async (wish: { url: string; path: string; headers: HeadersInit }) => {
      const bytes = new Uint8Array(await (await fetch(wish.url, { headers: wish.headers })).arrayBuffer());
      // `btoa` takes only characters up to 255, so each byte becomes one character. Going byte by
      // byte also avoids a call with as many arguments as the file has bytes.
      const text = Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
      return put({ path: wish.path, data: btoa(text) });
    },
    'PushNotifications.checkPermissions': () => ({ receive: 'granted' }),
    'PushNotifications.requestPermissions': () => ({ receive: 'granted' }),
    'PushNotifications.register': () =>
      void setTimeout(() => tell('PushNotifications', 'registration', { value: state.pushToken })),
    'SecureStorage.internalGetItem': ({ prefixedKey }: { prefixedKey: string }) => ({
      data: safe.get(prefixedKey) ?? null,
    }),
    'SecureStorage.internalSetItem': ({ prefixedKey, data }: { prefixedKey: string; data: string }) =>
      void safe.set(prefixedKey, data),
    'SecureStorage.internalRemoveItem': ({ prefixedKey }: { prefixedKey: string }) => ({
      success: safe.delete(prefixedKey),
    }),
    'VarnoDisplay.status': () => ({ connected: false }),
    'VarnoScreen.available': () => ({ available: false }),
    'VarnoShake.info': () => ({ device: platform === 'ios' ? 'iPhone 20' : 'Pixel 14' }),
    'VarnoCall.voipToken': () => ({}),
    'VarnoCall.audioOutput': () => ({ kind: 'speaker', name: '', picker: true, choices: [] }),
    'VarnoCall.callAlerts': () => ({ notifications: true, calls: true, fullScreen: true }),
  };

  /** Something happens on the phone. What nobody listens to yet waits, as it does on real ones. */
  function tell(pluginId: string, eventName: string, data: object = {}): void {
    const hearers = listening.filter(
      (call) => call.pluginId === pluginId && call.options.eventName === eventName,
    );
    // It stays in `waiting` until `take` gets a fitting `addListener`.
    if (hearers.length === 0) waiting.push({ pluginId, eventName, data });
    for (const { callbackId } of hearers) {
      send({ callbackId, pluginId, methodName: 'addListener', success: true, save: true, data });
    }
  }
  // `tell` uses this although it stands above; that works because nothing calls `tell` before
  // `makePhone` has come past this line.
  let waiting: { pluginId: string; eventName: string; data: object }[] = [];

  // Decided once, when the phone is made. Single answers are looked up at each call and may change
  // later, but a recorder answer added later does not make the plugin appear.
  const records = Object.keys(answers).some((name) => name.startsWith('VarnoRecorder.'));
  const offered = { ...METHODS, ...ONLY[platform], ...(records && RECORDER) };
  // The page learns from these what the phone can do. `open close` becomes four entries: the two
  // for listeners, then `open` and `close`, which return promises.
  const headers = Object.entries(offered).map(([name, methods]) => ({
    name,
    methods: [
      { name: 'addListener' },
      { name: 'removeListener' },
      ...methods.split(' ').map((method) => ({ name: method, rtype: 'promise' })),
    ],
  }));

  return {
    platform,
    headers,
    calls,
    files,
    safe,
    state,
    answers,
    tell,
    /** `page`: how events reach it. */
    connect: (page: typeof send) => {
      // There is one receiver at a time: connecting another page takes the events away from the
      // one before.
      send = page;
    },
    /** What the page has told a plugin, in its order. */
    told: (plugin: string, method: string) =>
      calls
        .filter((call) => call.pluginId === plugin && call.methodName === method)
        .map(({ options }) => options),
    /** Somebody is signed in from the beginning. */
    holdToken: (token: string) => safe.set('capacitor-storage_varno.session', JSON.stringify(token)),
    take: async (call: PhoneCall): Promise<object | undefined> => {
      const { pluginId, methodName, callbackId, options } = call;
      if (pluginId === 'Console') return undefined;
      // The listeners of an earlier page are gone with it.
      if (pluginId === 'new page') listening = [];
      // Noted before it is answered, so calls that fail and those for listeners are in `calls`,
      // too.
      calls.push(call);
      if (methodName === 'addListener') {
        listening.push(call);
        const heard = waiting.filter(
          (event) => event.pluginId === pluginId && event.eventName === options.eventName,
        );
        // Taken out before they are told, or the next listener for the same event would get them
        // again.
        waiting = waiting.filter((event) => !heard.includes(event));
        // Waits a turn, so that this call is finished before its first event. `tell` looks for
        // listeners anew: if this one is gone by then and there is no other, the event waits
        // again.
        for (const { eventName, data } of heard) setTimeout(() => tell(pluginId, eventName, data));
        return undefined;
      }
      if (methodName === 'removeListener') {
        // The listener to remove is named in the options; the `callbackId` of the call itself is
        // that of the removal.
        listening = listening.filter((one) => one.callbackId !== options.callbackId);
        return undefined;
      }
      const name = `${pluginId}.${methodName}`;
      try {
        // The test's answer goes before the usual one. Both may return a value or a promise, and
        // where there is neither, or nothing comes back, the page gets an empty object.
        const data = await (answers[name] ?? usual[name])?.(options as never);
        return { callbackId, pluginId, methodName, success: true, data: data ?? {} };
      } catch (error) {
        // What was thrown goes on unchanged, so a test's `message` and `code` reach the page, and
        // `take` itself does not reject.
        return { callbackId, pluginId, methodName, success: false, error };
      }
    },
  };
}
