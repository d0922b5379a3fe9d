/** Films what happens on a page: what Chromium draws goes to ffmpeg, each picture for as long as it stood. */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import type { HelpLanguage } from '#server/domains/help/languages.ts';

/** In each language. */
export type Words = Readonly<Record<HelpLanguage, string>>;

/**
 * What `play` gets to act with. `actor` makes it; each call ends with its own pause, so `play` has
 * to await them one after another.
 */
export type Filmed = {
  /** Tells what comes next, below the film. */
  say: (words: Words) => Promise<void>;
  /** Moves the pointer there in sight of everybody, and presses. */
  press: (target: Locator) => Promise<void>;
  point: (target: Locator) => Promise<void>;
  /** Answers what it typed. */
  write: (words: Words) => Promise<string>;
  wait: (ms: number) => Promise<void>;
};

/**
 * `at` is in seconds since 1970, the unit of the screencast's timestamps, so it can be compared
 * with `began` and `ended`.
 */
type Drawn = { at: number; file: string };
type Caption = { at: number; words: string };

const SIZE = { width: 960, height: 600 };
const FRAMES_A_SECOND = 15;

/** Writes `<file>.mp4`, `.jpg` and `.vtt`. Answers how many seconds it takes. */
export async function film(
  page: Page,
  file: string,
  language: HelpLanguage,
  play: (on: Filmed) => Promise<void>,
): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'varno-film-'));
  const drawn: Drawn[] = [];
  const captions: Caption[] = [];
  await addPointer(page);
  const session = await page.context().newCDPSession(page);
  session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
    const picture = join(folder, `${drawn.length}.jpg`);
    writeFileSync(picture, Buffer.from(data, 'base64'));
    drawn.push({ at: metadata.timestamp ?? Date.now() / 1000, file: picture });
    // Chromium holds back further pictures until the ones it sent are acknowledged, so without
    // this the film would stop.
    void session.send('Page.screencastFrameAck', { sessionId });
  });
  await session.send('Page.startScreencast', { format: 'jpeg', quality: 92, everyNthFrame: 1 });
  const began = Date.now() / 1000;
  await play(actor(page, language, captions));
  const ended = Date.now() / 1000;
  await session.send('Page.stopScreencast');
  // A last picture may still be on its way.
  await session.detach();

  // A picture stands until the next was drawn, the first counted from `began` and the last up to
  // `ended`. With a start at 100, pictures at 100.2 and 101.5 and an end at 103, both last 1.5
  // seconds. The lower bound keeps durations above zero when times coincide.
  const pictures = drawn.map(({ at, file: picture }, place) => {
    const from = place === 0 ? began : at;
    const until = drawn[place + 1]?.at ?? ended;
    return `file '${picture}'\nduration ${Math.max(0.01, until - from).toFixed(3)}`;
  });
  const list = join(folder, 'list.txt');
  // The last one is named twice, or ffmpeg forgets how long it stands.
  writeFileSync(list, [...pictures, `file '${drawn.at(-1)?.file}'`].join('\n'));
  // Pictures come only when something changes. `fps` repeats them to an even rate, and yuv420p is
  // what most players can show.
  const scale = `fps=${FRAMES_A_SECOND},scale=${SIZE.width}:${SIZE.height}:flags=lanczos,format=yuv420p`;
  const run = (...args: string[]) => execFileSync('ffmpeg', ['-y', '-loglevel', 'error', ...args]);
  // The list names absolute paths, which the concat reader refuses without `-safe 0`. `+faststart`
  // puts the index first, so that playing can begin before all is loaded.
  run(
    '-f',
    'concat',
    '-safe',
    '0',
    '-i',
    list,
    '-vf',
    scale,
    '-c:v',
    'libx264',
    '-preset',
    'veryslow',
    '-crf',
    '27',
    '-movflags',
    '+faststart',
    `${file}.mp4`,
  );
  // The still is taken 0.3 seconds before the second caption, when the first scene has played out:
  // with a start at 100 and that caption at 104, at 3.7 seconds. With fewer than two captions the
  // result is negative, and 0 is taken.
  run(
    '-ss',
    String(Math.max(0, (captions[1]?.at ?? 1) - began - 0.3)),
    '-i',
    `${file}.mp4`,
    '-frames:v',
    '1',
    '-q:v',
    '5',
    `${file}.jpg`,
  );
  writeFileSync(`${file}.vtt`, captionsFrom(captions, began, ended));
  rmSync(folder, { recursive: true });
  return Math.round(ended - began);
}

/**
 * Shares `captions` with `film`, which reads them once `play` is done.
 */
function actor(page: Page, language: HelpLanguage, captions: Caption[]): Filmed {
  const wait = (ms: number) => page.waitForTimeout(ms);
  const point = async (target: Locator) => {
    await target.scrollIntoViewIfNeeded();
    const box = await target.boundingBox();
    // A box is missing when the target is not visible.
    if (!box) throw new Error('There is nothing to point at.');
    await page.evaluate(() => window.raisePointer?.());
    // Aims at the middle, but at most 200 pixels from the left edge: 60 for a target 120 wide, 200
    // for one 900 wide. The steps send mouse moves between, so the pointer glides.
    await page.mouse.move(box.x + Math.min(box.width / 2, 200), box.y + box.height / 2, { steps: 24 });
    await wait(350);
  };
  return {
    wait,
    point,
    say: async (words) => {
      // Only the beginning is kept; a caption ends where the next begins.
      captions.push({ at: Date.now() / 1000, words: words[language] });
      await wait(700);
    },
    press: async (target) => {
      await point(target);
      await target.click();
      await wait(700);
    },
    write: async (words) => {
      // The keys go to whatever has the focus, so a field must be pressed first.
      await page.keyboard.type(words[language], { delay: 45 });
      await wait(400);
      return words[language];
    },
  };
}

declare global {
  interface Window {
    raisePointer?: () => void;
  }
}

/** Browsers draw no pointer into what they film. */
async function addPointer(page: Page): Promise<void> {
  await page.evaluate(() => {
    const pointer = document.createElement('div');
    // A popover lies in the top layer, above dialogs and any z-index; a manual one is not closed
    // by clicks elsewhere or Escape.
    pointer.popover = 'manual';
    // Without `pointerEvents: 'none'` the circle would catch the clicks meant for what lies under
    // it.
    Object.assign(pointer.style, {
      position: 'fixed',
      inset: 'auto',
      left: '0',
      top: '0',
      width: '22px',
      height: '22px',
      margin: '-11px 0 0 -11px',
      padding: '0',
      border: '3px solid #ffffff',
      borderRadius: '50%',
      background: '#e0533dd0',
      boxShadow: '0 1px 6px #00000060',
      pointerEvents: 'none',
    });
    document.documentElement.append(pointer);
    pointer.showPopover();
    // Over a dialog that has opened since.
    window.raisePointer = () => {
      // The top layer is stacked in order of opening, so closing and opening again brings it to
      // the top.
      pointer.hidePopover();
      pointer.showPopover();
    };
    // Listens in the capture phase, so that a page's handler that stops the event cannot hold the
    // pointer still.
    addEventListener(
      'mousemove',
      ({ clientX, clientY }) => {
        pointer.style.transform = `translate(${clientX}px, ${clientY}px)`;
      },
      true,
    );
  });
}

function captionsFrom(captions: readonly Caption[], began: number, ended: number): string {
  // Cuts the time of day out of an ISO date: 3.5 seconds after the start become `00:00:03.500`.
  // What lies before the start counts as zero.
  const clock = (at: number) => new Date(Math.max(0, at - began) * 1000).toISOString().slice(11, 23);
  const cues = captions.map(
    ({ at, words }, place) => `${clock(at)} --> ${clock(captions[place + 1]?.at ?? ended)}\n${words}`,
  );
  // WebVTT parts cues by blank lines, so a caption's words may not contain one.
  return `WEBVTT\n\n${cues.join('\n\n')}\n`;
}
