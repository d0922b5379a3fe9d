/**
 * What a preload script finds: `require('electron')` with the bridge into the page's world and the messages to the
 * main process. It is sent to the browser as text, so it uses nothing from outside itself.
 */
import type { Received } from './page-messages.ts';
import type { AskMain, TellMain, Worlds } from './page-worlds.ts';
import type { fromText } from './structured-text.ts';

/**
 * The order of steps matters: the way back from the main process and the link to the page's world
 * are set up first, and the preload script runs last, when it can use both.
 */
export function runPreload(
  { pack, emit, on }: Worlds,
  ask: AskMain,
  tell: TellMain,
  read: typeof fromText,
  setup: { receive: string; platform: NodeJS.Platform },
  script: (require: unknown, process: unknown, module: unknown, exports: unknown) => void,
): void {
  type Listener = (event: object, ...args: unknown[]) => void;
  const world = globalThis as unknown as Record<string, (text: string) => void>;
  // Calls of `invoke` by id, until the answer with that id settles them.
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, Listener[]>();
  let lastId = 0;
  world[setup.receive] = (text) => {
    const received = read(text) as Received;
    if (received.kind === 'focus') {
      emit('focus', received.focused);
      return;
    }
    if (received.kind === 'message') {
      const { channel, args } = received;
      // `on` stores a new array instead of adding to the old one, so a listener that is added
      // during this loop first hears the next message.
      for (const hear of listeners.get(channel) ?? []) hear({ sender: ipcRenderer, ports: [] }, ...args);
      return;
    }
    const answer = waiting.get(received.id);
    waiting.delete(received.id);
    // Compared with `undefined`, so that even an empty error text rejects.
    if (received.error === undefined) answer?.resolve(received.value);
    else answer?.reject(new Error(received.error));
  };

  const ipcRenderer = {
    send: (channel: string, ...args: unknown[]) => {
      tell({ kind: 'send', channel, args });
    },
    sendSync: (channel: string, ...args: unknown[]) => ask.now({ kind: 'send-sync', channel, args }),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise((resolve, reject) => {
        lastId += 1;
        // Stored before the message is sent, so that the answer finds its promise.
        waiting.set(lastId, { resolve, reject });
        tell({ kind: 'invoke', id: lastId, channel, args });
      }),
    on: (channel: string, listener: Listener) => {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
      return ipcRenderer;
    },
  };

  // Which of the two worlds comes first is the browser's choice.
  let pageReady = false;
  // What the script exposed before the page's world could hear it, in the order of the calls.
  const exposed: object[] = [];
  // Can come twice, as the page's world says it when it starts and again on `preload-ready`.
  // `splice(0)` empties the queue, so nothing is exposed a second time.
  on('page-ready', () => {
    pageReady = true;
    for (const entry of exposed.splice(0)) emit('expose', entry);
  });
  // Must follow the listener above: events are dispatched synchronously, so if the page's world
  // started first, its `page-ready` arrives during this call. If it has not started, nobody hears
  // this, and its own first `page-ready` empties the queue later.
  emit('preload-ready');
  const contextBridge = {
    exposeInMainWorld: (name: string, api: unknown) => {
      // Packed at once, even when it has to wait, so members that the script adds to `api`
      // afterwards do not reach the page.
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
  const module = { exports: {} };
  // A script that throws is reported with its stack, or as plain text when it threw something
  // without one. What it exposed or listened to before that stays in place.
  try {
    script(require, process, module, module.exports);
  } catch (error) {
    tell({ kind: 'preload-error', message: String((error as Error)?.stack ?? error) });
  }
}
