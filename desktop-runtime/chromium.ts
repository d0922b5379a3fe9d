/** Starts the system's Chromium and talks with it over its debugging pipe. It ends when the pipe does. */
import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { Writable } from 'node:stream';
import type { CDPSession } from '@playwright/test';

/** The browser or one of its pages: the typed commands and events of the debugging protocol. */
export type Target = Pick<CDPSession, 'send' | 'on' | 'once' | 'off'>;

declare const session: CDPSession;
type Heard<Listen extends (event: never, listener: never) => unknown> = Parameters<Parameters<Listen>[1]>[0];
export type PausedRequest = Heard<typeof session.on<'Fetch.requestPaused'>>;
export type BindingCall = Heard<typeof session.on<'Runtime.bindingCalled'>>;

export type Chromium = {
  browser: Target;
  page: (sessionId: string) => Target;
  /** Opens a window without the browser's own bars, which only a second start of the program can ask for. */
  openWindow: (address: string, place: Electron.Rectangle) => void;
  exited: Promise<void>;
  /** Lets the browser write what it still keeps in memory. */
  end: () => Promise<void>;
  kill: () => void;
};

type Message = {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
};

const LONGEST_END_MS = 10_000;

const PROGRAMS = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome'];

/** The browser that CHROMIUM names, or the first one on the search path. */
function findProgram(): string {
  const { CHROMIUM: named, PATH = '' } = process.env;
  if (named && isProgram(named)) return named;
  if (named) throw new Error(`CHROMIUM names ${named}, which is no program.`);
  const folders = PATH.split(delimiter);
  const found = PROGRAMS.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram);
  if (!found) throw new Error('Chromium is missing: install it, or name the program in CHROMIUM.');
  return found;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** `beginning` is what only the first start gets: later ones open windows in it. */
export function startChromium(profile: string, switches: string[], beginning: string[]): Chromium {
  const program = findProgram();
  const flags = [
    `--user-data-dir=${profile}`,
    '--no-first-run',
    '--no-default-browser-check',
    // Also keeps the browser from warning about the switches below.
    '--test-type',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...switches,
  ];
  const child = spawn(program, [...flags, '--remote-debugging-pipe', ...beginning], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  });
  passOnDebuggingAddress(child);
  const { send, listenTo } = talkOver(child);
  const exited = new Promise<void>((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
  return {
    browser: listenTo(''),
    page: listenTo,
    openWindow: (address, { x, y, width, height }) => {
      const place = [`--window-position=${x},${y}`, `--window-size=${width},${height}`];
      spawn(program, [...flags, `--app=${address}`, ...place], { stdio: 'ignore' });
    },
    exited,
    end: async () => {
      send('', 'Browser.close').catch(() => {});
      // One that hangs would keep the app, of which nothing is to be seen any more, for ever.
      const patience = setTimeout(() => child.kill('SIGKILL'), LONGEST_END_MS);
      await exited;
      clearTimeout(patience);
    },
    kill: () => child.kill(),
  };
}

/** Started with a debugging port, the browser prints the port's address; nothing else it prints matters here. */
function passOnDebuggingAddress({ stderr }: ChildProcess): void {
  stderr?.setEncoding('utf8').on('data', (text: string) => {
    const address = /^DevTools listening on .*$/m.exec(text);
    if (address) console.error(address[0]);
  });
}

function talkOver(child: ChildProcess) {
  const [, , , commands, events] = child.stdio;
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const targets = new Map<string, EventEmitter>();
  let lastId = 0;
  let closed = false;

  function send(sessionId: string, method: string, params: object = {}): Promise<unknown> {
    if (closed) return Promise.reject(new Error(`${method}: the browser has ended`));
    lastId += 1;
    const id = lastId;
    const message = { id, method, params, ...(sessionId && { sessionId }) };
    (commands as Writable).write(`${JSON.stringify(message)}\0`);
    return new Promise((resolve, reject) => {
      waiting.set(id, { resolve, reject: (error) => reject(new Error(`${method}: ${error.message}`)) });
    });
  }

  function take(message: Message): void {
    if (message.method) {
      targets.get(message.sessionId ?? '')?.emit(message.method, message.params);
      return;
    }
    const answer = waiting.get(message.id ?? 0);
    waiting.delete(message.id ?? 0);
    if (message.error) answer?.reject(new Error(message.error.message));
    else answer?.resolve(message.result);
  }

  let unfinished: Buffer[] = [];
  events?.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...unfinished, chunk.subarray(start, end)]).toString();
      unfinished = [];
      start = end + 1;
      take(JSON.parse(text) as Message);
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start));
  });
  // A browser that has gone is told by its exit; writing to it is no fault of ours.
  for (const stream of [commands, events]) stream?.on('error', () => {});
  events?.on('close', () => {
    closed = true;
    for (const { reject } of waiting.values()) reject(new Error('the browser has ended'));
    waiting.clear();
  });

  function listenTo(sessionId: string): Target {
    const target = new EventEmitter().setMaxListeners(0);
    targets.set(sessionId, target);
    return Object.assign(target, {
      send: (method: string, params?: object) => send(sessionId, method, params),
    }) as unknown as Target;
  }

  return { send, listenTo };
}
