/**
 * How the two worlds of a page reach each other and the main process. The functions here are sent to the browser as
 * text, so they use nothing from outside themselves.
 */
import type { Call, Posted } from './page-messages.ts';
import type { fromText, toText } from './structured-text.ts';

export type Worlds = {
  pack: (value: unknown) => unknown;
  unpack: (value: unknown) => unknown;
  emit: (type: string, detail?: unknown) => void;
  on: (type: string, listener: (detail: never) => void) => void;
};
export type AskMain = { now: (call: Call) => unknown; soon: (call: Call) => Promise<unknown> };
/** Tells the main process, for which only the isolated world has a way. */
export type TellMain = (message: Posted) => void;

/** Asks the main process. `now` holds the whole page until the answer is there, as only such a request can. */
export function makeAsk(key: string, path: string, write: typeof toText, read: typeof fromText): AskMain {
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

export function makeTell(way: string, write: typeof toText): TellMain {
  const world = globalThis as unknown as Record<string, (text: string) => void>;
  return (message) => world[way]?.(write({ url: location.href, message }));
}

/**
 * Joins the two worlds of a page, which share nothing but its document. Plain data is copied; a function becomes
 * one that calls the original and hands back what it returns, at once or as a promise.
 */
export function joinWorlds(secret: string, here: 'page' | 'preload'): Worlds {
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
