/**
 * What runs in a page before the page's own scripts: `inPage` in the page's world, `inPreload` in the isolated
 * one, where the preload script lives. The functions here are sent to the browser as text, so they use nothing
 * from outside themselves.
 */
import { fromText, toText } from './structured-text.ts';

export const PRELOAD_WORLD = 'Electron Isolated Context';
/** The isolated world's way to the main process, and the main process's way back. */
export const POST = 'postToMainProcess';
export const RECEIVE = 'receiveFromMainProcess';

/** What a page posts to the main process. */
export type Posted =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }
  | { kind: 'preload-error'; message: string }
  | { kind: 'title'; title: string }
  | { kind: 'window-changed'; focused: boolean }
  | { kind: 'context-menu'; params: Partial<Electron.ContextMenuParams> }
  | { kind: 'open-outside'; address: string };
/** What a page asks and waits for. */
export type Call =
  | { kind: 'send-sync'; channel: string; args: unknown[] }
  | { kind: 'open-window'; address: string; name: string; features: string }
  | { kind: 'share-screen'; audio: boolean; video: boolean }
  | { kind: 'key' | 'shortcut'; input: Electron.Input };
/** What the page's own world may ask: whatever its scripts could do by themselves in a browser. */
export const CALLS_OF_PAGES: Call['kind'][] = ['open-window', 'share-screen'];
export type Received =
  | { kind: 'message'; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value?: unknown; error?: string }
  | { kind: 'focus'; focused: boolean };

export type PageSetup = {
  /** Names the messages between the page's two worlds. */
  secret: string;
  /** What each world shows to be heard when it asks. The page's own scripts could get hold of theirs. */
  keys: { page: string; preload: string };
  callPath: string;
  platform: NodeJS.Platform;
  /** Without a display the page itself is all that it can share. */
  headless: boolean;
  /** Whether the main process wants to hear of every key, or only of those that can be a shortcut. */
  allKeys: boolean;
  preload: string | undefined;
};

type Worlds = {
  pack: (value: unknown) => unknown;
  unpack: (value: unknown) => unknown;
  emit: (type: string, detail?: unknown) => void;
  on: (type: string, listener: (detail: never) => void) => void;
};
type AskMain = { now: (call: Call) => unknown; soon: (call: Call) => Promise<unknown> };

export function pageScripts(setup: PageSetup): { page: string; preload: string } {
  const { secret, keys, callPath, platform, headless, allKeys, preload = '' } = setup;
  const text = JSON.stringify;
  // Neither in frames nor in the empty pages that windows begin with.
  const start = `if (window === top && location.protocol !== 'about:' && location.pathname !== ${text(callPath)})`;
  const ask = (key: string) => `(${makeAsk})(${text(key)}, ${text(callPath)}, ${toText}, ${fromText})`;
  const worlds = (here: string) => `(${joinWorlds})(${text(secret)}, ${text(here)})`;
  const known = text({ post: POST, receive: RECEIVE, platform, headless, allKeys });
  const script = `function (require, process, module, exports) { ${preload}\n}`;
  return {
    page: `${start} (${inPage})(${worlds('page')}, ${ask(keys.page)}, ${headless});`,
    preload: `${start} (${inPreload})(
      ${worlds('preload')}, ${ask(keys.preload)}, ${toText}, ${fromText}, ${known}, ${script}
    );`,
  };
}

/** Asks the main process. `now` holds the whole page until the answer is there, as only such a request can. */
function makeAsk(key: string, path: string, write: typeof toText, read: typeof fromText): AskMain {
  const bodyOf = (call: Call) => write({ key, url: location.href, call });
  const later = fetch.bind(window);
  return {
    now: (call) => {
      const request = new XMLHttpRequest();
      request.open('POST', path, false);
      request.send(bodyOf(call));
      return read(request.responseText);
    },
    soon: async (call) => read(await (await later(path, { method: 'POST', body: bodyOf(call) })).text()),
  };
}

/**
 * Joins the two worlds of a page, which share nothing but its document. Plain data is copied; a function becomes
 * one that calls the original and hands back what it returns, at once or as a promise.
 */
function joinWorlds(secret: string, here: 'page' | 'preload'): Worlds {
  type Answer = { id: number; kind: 'value' | 'promise' | 'error'; value: unknown };
  const there = here === 'page' ? 'preload' : 'page';
  // Taken now: the page may change them later.
  const { entries, fromEntries } = Object;
  const Message = CustomEvent;
  const dispatch = document.dispatchEvent.bind(document);
  const listen = document.addEventListener.bind(document);
  const emit = (type: string, detail?: unknown) => {
    dispatch(new Message(secret + type, { detail }));
  };
  const on: Worlds['on'] = (type, listener) => {
    listen(secret + type, (event) => listener((event as CustomEvent).detail as never));
  };

  const functions = new Map<number, (...args: unknown[]) => unknown>();
  const waiting = new Map<number, (answer: Answer) => void>();
  let lastId = 0;
  const nextId = () => {
    lastId += 1;
    return lastId;
  };
  const isRecord = (value: unknown): value is Record<string, unknown> =>
    Object.prototype.toString.call(value) === '[object Object]';
  const textOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

  const pack: Worlds['pack'] = (value) => {
    if (typeof value === 'function') {
      const id = nextId();
      functions.set(id, value as () => unknown);
      return { [secret]: id };
    }
    if (Array.isArray(value)) return value.map(pack);
    if (isRecord(value)) return fromEntries(entries(value).map(([name, member]) => [name, pack(member)]));
    return typeof value === 'object' ? structuredClone(value) : value;
  };
  const unpack: Worlds['unpack'] = (value) => {
    if (Array.isArray(value)) return value.map(unpack);
    if (!isRecord(value)) return value;
    if (secret in value) return callerOf(value[secret] as number);
    return fromEntries(entries(value).map(([name, member]) => [name, unpack(member)]));
  };

  const unused = new FinalizationRegistry<number>((id) => emit(`forget-${there}`, id));
  const callerOf = (target: number) => {
    const caller = (...args: unknown[]) => {
      const id = nextId();
      let answer: Answer | undefined;
      waiting.set(id, (given) => {
        answer = given;
      });
      emit(`call-${there}`, { id, target, args: pack(args) });
      waiting.delete(id);
      if (!answer) throw new Error('The other world of this page does not answer.');
      if (answer.kind === 'error') throw new Error(answer.value as string);
      if (answer.kind === 'value') return unpack(answer.value);
      return new Promise((resolve, reject) => {
        waiting.set(id, ({ kind, value }) => {
          waiting.delete(id);
          if (kind === 'error') reject(new Error(value as string));
          else resolve(unpack(value));
        });
      });
    };
    unused.register(caller, target);
    return caller;
  };

  on(`forget-${here}`, (id: number) => functions.delete(id));
  on(`answer-${here}`, (answer: Answer) => waiting.get(answer.id)?.(answer));
  on(`call-${here}`, ({ id, target, args }: { id: number; target: number; args: unknown[] }) => {
    const answer = (kind: Answer['kind'], value?: unknown) => emit(`answer-${there}`, { id, kind, value });
    const settle = (value: unknown) => {
      try {
        answer('value', pack(value));
      } catch (error) {
        answer('error', textOf(error));
      }
    };
    try {
      const value = functions.get(target)?.(...(unpack(args) as unknown[]));
      if (value instanceof Promise) {
        answer('promise');
        value.then(settle, (error: unknown) => answer('error', textOf(error)));
        return;
      }
      settle(value);
    } catch (error) {
      answer('error', textOf(error));
    }
  });
  return { pack, unpack, emit, on };
}

function inPage({ unpack, emit, on }: Worlds, ask: AskMain, headless: boolean): void {
  const frozen = (value: unknown): unknown => {
    if (typeof value === 'object' && value !== null && !ArrayBuffer.isView(value)) {
      Object.values(value).forEach(frozen);
      Object.freeze(value);
    }
    return value;
  };
  on('expose', ({ name, api }: { name: string; api: unknown }) => {
    Object.defineProperty(window, name, { value: frozen(unpack(api)), enumerable: true });
  });
  on('preload-ready', () => emit('page-ready'));
  emit('page-ready');

  // A refused window gives the page null, which the browser alone cannot do for a window it has begun to open.
  const open = window.open.bind(window);
  window.open = (address = '', name = '_blank', features = '') => {
    const target = new URL(address || 'about:blank', document.baseURI).href;
    const allowed = ask.now({ kind: 'open-window', address: target, name, features });
    return allowed === false ? null : open(address, name, features);
  };

  const devices = navigator.mediaDevices;
  const share = devices.getDisplayMedia.bind(devices);
  devices.getDisplayMedia = async (options = {}) => {
    const { audio = false, video = true } = options;
    if (await ask.soon({ kind: 'share-screen', audio: Boolean(audio), video: Boolean(video) })) {
      const itself = { preferCurrentTab: true, selfBrowserSurface: 'include' };
      return share({ ...options, ...(headless && itself) });
    }
    throw new DOMException('Permission denied', 'NotAllowedError');
  };

  // A window that nobody sees would think itself in use.
  on('focus', (focused: boolean) => {
    document.hasFocus = () => focused;
    window.dispatchEvent(new FocusEvent(focused ? 'focus' : 'blur'));
  });
}

function inPreload(
  { pack, emit, on }: Worlds,
  ask: AskMain,
  write: typeof toText,
  read: typeof fromText,
  setup: { post: string; receive: string; platform: string; headless: boolean; allKeys: boolean },
  script: (require: unknown, process: unknown, module: unknown, exports: unknown) => void,
): void {
  type Listener = (event: object, ...args: unknown[]) => void;
  const world = globalThis as unknown as Record<string, (text: string) => void>;
  const post = (message: Posted) => world[setup.post]?.(write({ url: location.href, message }));

  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, { listener: Listener; once: boolean }[]>();
  let lastId = 0;
  world[setup.receive] = (text) => {
    const received = read(text) as Received;
    if (received.kind === 'focus') {
      emit('focus', received.focused);
      return;
    }
    if (received.kind === 'message') {
      const { channel, args } = received;
      for (const { listener, once } of listeners.get(channel) ?? []) {
        if (once) ipcRenderer.off(channel, listener);
        listener({ sender: ipcRenderer, ports: [] }, ...args);
      }
      return;
    }
    const answer = waiting.get(received.id);
    waiting.delete(received.id);
    if (received.error === undefined) answer?.resolve(received.value);
    else answer?.reject(new Error(received.error));
  };

  const listen = (channel: string, listener: Listener, once: boolean) => {
    listeners.set(channel, [...(listeners.get(channel) ?? []), { listener, once }]);
    return ipcRenderer;
  };
  const forget = (channel: string, listener: Listener) => {
    const left = (listeners.get(channel) ?? []).filter((entry) => entry.listener !== listener);
    listeners.set(channel, left);
    return ipcRenderer;
  };
  const ipcRenderer = {
    send: (channel: string, ...args: unknown[]) => {
      post({ kind: 'send', channel, args });
    },
    sendSync: (channel: string, ...args: unknown[]) => ask.now({ kind: 'send-sync', channel, args }),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise((resolve, reject) => {
        lastId += 1;
        waiting.set(lastId, { resolve, reject });
        post({ kind: 'invoke', id: lastId, channel, args });
      }),
    on: (channel: string, listener: Listener) => listen(channel, listener, false),
    addListener: (channel: string, listener: Listener) => listen(channel, listener, false),
    once: (channel: string, listener: Listener) => listen(channel, listener, true),
    off: forget,
    removeListener: forget,
    removeAllListeners: (channel?: string) => {
      if (channel === undefined) listeners.clear();
      else listeners.delete(channel);
      return ipcRenderer;
    },
  };

  // Which of the two worlds comes first is the browser's choice.
  let pageReady = false;
  const exposed: object[] = [];
  on('page-ready', () => {
    pageReady = true;
    for (const entry of exposed.splice(0)) emit('expose', entry);
  });
  emit('preload-ready');
  const contextBridge = {
    exposeInMainWorld: (name: string, api: unknown) => {
      const entry = { name, api: pack(api) };
      if (pageReady) emit('expose', entry);
      else exposed.push(entry);
    },
  };

  const require = (name: string) => {
    if (name === 'electron' || name === 'electron/renderer') return { contextBridge, ipcRenderer };
    throw new Error(`module not found: ${name}`);
  };
  const process = {
    platform: setup.platform,
    type: 'renderer',
    sandboxed: true,
    contextIsolated: true,
    env: {},
  };
  /** Hears what the page left to its surroundings: listens last, on the way out of the document. */
  const onUnhandled = <Name extends 'contextmenu' | 'keydown'>(
    name: Name,
    listener: (event: WindowEventMap[Name]) => void,
  ) => {
    const last = (event: WindowEventMap[Name]) => {
      if (!event.defaultPrevented) listener(event);
    };
    addEventListener(name, () => addEventListener(name, last, { once: true }), true);
  };

  const inputOf = (event: KeyboardEvent): Electron.Input => ({
    type: 'keyDown',
    key: event.key,
    code: event.code,
    isAutoRepeat: event.repeat,
    isComposing: event.isComposing,
    shift: event.shiftKey,
    control: event.ctrlKey,
    alt: event.altKey,
    meta: event.metaKey,
    location: event.location,
    modifiers: [
      ...(event.shiftKey ? ['shift'] : []),
      ...(event.ctrlKey ? ['control'] : []),
      ...(event.altKey ? ['alt'] : []),
      ...(event.metaKey ? ['meta'] : []),
    ],
  });
  const canBeShortcut = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
    ctrlKey || altKey || metaKey || /^F\d+$/.test(key);
  if (setup.allKeys) {
    addEventListener(
      'keydown',
      (event) => {
        if (!ask.now({ kind: 'key', input: inputOf(event) })) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      true,
    );
  }
  onUnhandled('keydown', (event) => {
    if (canBeShortcut(event) && ask.now({ kind: 'shortcut', input: inputOf(event) })) event.preventDefault();
  });

  onUnhandled('contextmenu', (event) => {
    const [clicked] = event.composedPath();
    const element = clicked instanceof Element ? clicked : document.body;
    const field = element.closest<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
    const isEditable = field
      ? !field.disabled && !field.readOnly
      : element instanceof HTMLElement && element.isContentEditable;
    const selectionText = field
      ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
      : String(getSelection());
    const link = element.closest<HTMLAnchorElement>('a[href]');
    const selected = selectionText !== '';
    const params = {
      x: event.clientX,
      y: event.clientY,
      linkURL: link?.href ?? '',
      linkText: link?.innerText ?? '',
      pageURL: location.href,
      isEditable,
      selectionText,
      // The browser tells nobody which words it underlines.
      misspelledWord: '',
      dictionarySuggestions: [],
      editFlags: {
        canUndo: isEditable,
        canRedo: isEditable,
        canCut: isEditable && selected,
        canCopy: selected,
        canPaste: isEditable,
        canDelete: isEditable && selected,
        canSelectAll: true,
        canEditRichly: isEditable && !field,
      },
    };
    post({ kind: 'context-menu', params });
  });

  let title = '';
  const tellTitle = () => {
    if (document.title === title) return;
    title = document.title;
    post({ kind: 'title', title });
  };
  addEventListener('DOMContentLoaded', () => {
    tellTitle();
    const everything = { subtree: true, childList: true, characterData: true };
    new MutationObserver(tellTitle).observe(document.head, everything);
  });

  // What a person does with the window itself shows here first; a moved one when the pointer is back from its frame.
  if (!setup.headless) {
    let last = '';
    const tellWindow = () => {
      const focused = document.hasFocus();
      const now = [focused, screenX, screenY, outerWidth, outerHeight].join(' ');
      if (now !== last) post({ kind: 'window-changed', focused });
      last = now;
    };
    for (const name of ['focus', 'blur', 'resize']) addEventListener(name, tellWindow);
    document.addEventListener('mouseenter', tellWindow);
  }

  // Addresses of other programs would be handed to the system at once.
  navigation.addEventListener('navigate', (event) => {
    const { protocol } = new URL(event.destination.url);
    if (/^(https?|about|blob|data|file|javascript):$/.test(protocol)) return;
    event.preventDefault();
    post({ kind: 'open-outside', address: event.destination.url });
  });

  const module = { exports: {} };
  try {
    script(require, process, module, module.exports);
  } catch (error) {
    post({ kind: 'preload-error', message: String((error as Error)?.stack ?? error) });
  }
}
