/** The phone app's pages in WebKit, the engine of iPhones, through Debian's driver: a made-up iPhone without Capacitor's window. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { globSync } from 'node:fs';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { makePhone, type PhoneCall, preparePage } from './made-up-phone.ts';
import { appFile, bridge } from './phone.ts';
import { freePort, listenAnywhere } from './ports.ts';

/** How WebDriver names an element. */
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf';

/**
 * The paths given to `open` begin with a slash, because they are put straight after the address of
 * the local page server.
 */
type Session = {
  open: (path: string) => Promise<unknown>;
  /** Answers the first element that matches, as soon as there is one. */
  find: (
    selector: string,
  ) => Promise<{ type: (text: string) => Promise<unknown>; click: () => Promise<unknown> }>;
  run: <Result>(script: string) => Promise<Result>;
  close: () => Promise<void>;
};

export async function openWebKit(address: string, token: string): Promise<Session> {
  const phone = makePhone('ios');
  // The made-up phone has the token before any page loads, so the app finds itself signed in from
  // its first call.
  phone.holdToken(token);
  const pages = createServer((asked, answer) => void serve(asked, answer).catch(() => answer.destroy()));
  const port = await listenAnywhere(pages);
  const home = `http://localhost:${port}`;
  const headers = JSON.stringify(phone.headers);
  // JSON has no `undefined`, so a call without a result travels as `null` and is turned back here.
  const toPhone = `window.toPhone = async (call) => {
    const answer = await window.ownFetch('/to-phone', { method: 'POST', body: JSON.stringify(call) });
    return (await answer.json()) ?? undefined;
  };`;
  // The order counts: the browser's own `fetch` is kept first, and `toPhone` is there before the
  // page is prepared. `preparePage` goes in as its source text, so it can use nothing from its own
  // module, just its arguments and what the page has.
  const script = `window.ownFetch = window.fetch.bind(window);\n${toPhone}\n(${preparePage})('ios', ${headers});\n${await bridge('ios')}`;

  /** The pages, the phone beneath them, and the way to the server: here all of it is one place. */
  async function serve(asked: IncomingMessage, answer: ServerResponse): Promise<void> {
    const { url = '/', method } = asked;
    const { pathname } = new URL(url, home);
    if (pathname === '/to-phone') {
      // Without `null` an empty result would send an empty body, which `answer.json()` in the page
      // cannot read.
      answer.end(JSON.stringify((await phone.take((await json(asked)) as PhoneCall)) ?? null));
    } else if (pathname === '/phone.js') {
      answer.setHeader('content-type', 'text/javascript').end(script);
    } else if (pathname.startsWith('/api/')) {
      const forwarded = request(`${address}${url}`, { method, headers: asked.headers }, (given) => {
        answer.writeHead(given.statusCode ?? 500, given.headers);
        given.pipe(answer);
      });
      // Once the server's line breaks there may be half an answer on its way, so the connection is
      // cut instead of a status being sent.
      forwarded.on('error', () => answer.destroy());
      asked.pipe(forwarded);
    } else {
      const { body, type } = await appFile(pathname, home);
      const isPage = type === 'text/html';
      // The script goes in at the very start of the head, so it has run before the app's own
      // scripts. Other files pass through as they are.
      const whole = isPage ? String(body).replace('<head>', '<head><script src="/phone.js"></script>') : body;
      answer.setHeader('content-type', type).end(whole);
    }
  }

  const { display, ends } = await openDisplay();
  const driverPort = await freePort();
  const driver = spawn('WebKitWebDriver', [`--port=${driverPort}`], {
    env: { ...process.env, DISPLAY: display },
    stdio: 'ignore',
  });
  // The driver stands behind its display in this list, and `close` goes through it from the end.
  ends.push(driver);
  const [binary = ''] = globSync('/usr/lib/*/webkit2gtk-4.*/MiniBrowser');
  const ask = async <Answer>(method: string, path: string, body?: object): Promise<Answer> => {
    const answer = await fetch(`http://127.0.0.1:${driverPort}${path}`, {
      method,
      ...(body && { body: JSON.stringify(body) }),
    });
    const { value } = (await answer.json()) as { value: Answer };
    // WebDriver answers a failure, such as an element that is not there yet, with an error status.
    // Throwing here is what lets `insist` try again.
    if (!answer.ok) throw new Error(JSON.stringify(value));
    return value;
  };
  const browserOptions = { binary, args: ['--automation'] };
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browserOptions } };
  // The driver has just been started and may not listen yet, so a refused connection is tried
  // again too.
  const { sessionId } = await insist(() => ask<{ sessionId: string }>('POST', '/session', { capabilities }));
  const root = `/session/${sessionId}`;
  return {
    open: (path) => ask('POST', `${root}/url`, { url: home + path }),
    find: async (selector) => {
      const wish = { using: 'css selector', value: selector };
      const found = await insist(() => ask<Record<string, string>>('POST', `${root}/element`, wish));
      const element = `${root}/element/${found[ELEMENT]}`;
      return {
        type: (text) => ask('POST', `${element}/value`, { text }),
        click: () => ask('POST', `${element}/click`, {}),
      };
    },
    // WebDriver runs the script as the body of a function: it has to `return` whatever `run`
    // should answer.
    run: (script) => ask('POST', `${root}/execute/sync`, { script, args: [] }),
    close: async () => {
      // A session that is already gone must not keep the programs below from being stopped.
      await ask('DELETE', root).catch(() => {});
      pages.closeAllConnections();
      pages.close();
      for (const program of ends.toReversed()) {
        program.kill();
        // The driver before its display.
        if (program.exitCode === null && program.signalCode === null) await once(program, 'exit');
      }
    },
  };
}

/** A screen that nobody sees. It chooses its number by itself. */
async function openDisplay(): Promise<{ display: string; ends: ChildProcess[] }> {
  const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '800x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  // Xvfb writes its number to descriptor 3 when it is ready, so this also waits for the screen.
  // `99` and a line break become `:99`.
  const [number] = (await once(screen.stdio[3] as NodeJS.ReadableStream, 'data')) as [Buffer];
  return { display: `:${String(number).trim()}`, ends: [screen] };
}

/** For what is there in a moment. */
async function insist<Result>(work: () => Promise<Result>, until = Date.now() + 30_000): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    if (Date.now() > until) throw error;
    await new Promise((resolve) => setTimeout(resolve, 200));
    return insist(work, until);
  }
}
