/**
 * Pictures that people send are written anew before anybody sees them: whatever hid in the old file is gone. That happens in a
 * process of its own, which ends when there is nothing left to draw. What its pixels took is free again then, and a file that
 * brings the library down leaves the server alone.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { Refusal } from '../refusal.ts';
import type { Drawings, Drawn, Order } from './picture-process.ts';

const IDLE_MS = 60_000;
/** Where the system knows them: pixels are given back at once, not kept for the next picture. */
const MEMORY = { MALLOC_ARENA_MAX: '2', MALLOC_MMAP_THRESHOLD_: '262144', MALLOC_TRIM_THRESHOLD_: '262144' };

class Ended extends Error {}

type Painter = {
  process: ChildProcess;
  waiting: Map<number, { resolve: (picture: unknown) => void; reject: (error: Error) => void }>;
};

let painter: Painter | undefined;
let idle: NodeJS.Timeout | undefined;
let lastId = 0;

function startPainter(): Painter {
  const child = fork(fileURLToPath(new URL('picture-process.ts', import.meta.url)), {
    // It finds nothing of ours there, neither settings nor secrets.
    env: { PATH: process.env.PATH, ...MEMORY },
    execArgv: [],
    serialization: 'advanced',
  });
  const started: Painter = { process: child, waiting: new Map() };
  const end = () => {
    if (painter === started) painter = undefined;
    for (const { reject } of started.waiting.values())
      reject(new Ended('The drawing of pictures broke off.'));
    started.waiting.clear();
  };
  child.on('message', ({ id, picture, failure }: Drawn) => {
    const asked = started.waiting.get(id);
    started.waiting.delete(id);
    if (failure === undefined) asked?.resolve(picture);
    else asked?.reject(new Error(failure));
    if (started.waiting.size === 0) rest(started);
  });
  child.on('error', end);
  child.on('exit', end);
  return started;
}

/** Nothing waits for its end: neither a script that has done its work nor the server. */
function rest({ process: child }: Painter): void {
  child.unref();
  child.channel?.unref();
  idle = setTimeout(() => {
    painter = undefined;
    if (child.connected) child.disconnect();
  }, IDLE_MS).unref();
}

function order(drawing: Order['drawing'], given: unknown[]): Promise<unknown> {
  clearTimeout(idle);
  painter ??= startPainter();
  const { process: child, waiting } = painter;
  child.ref();
  child.channel?.ref();
  lastId += 1;
  const id = lastId;
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject });
    child.send({ id, drawing, given } satisfies Order);
  });
}

const drawn =
  <Name extends keyof Drawings>(drawing: Name) =>
  (...given: Parameters<Drawings[Name]>) =>
    order(drawing, given).catch((error: unknown) => {
      // It may have been another picture's fault.
      if (error instanceof Ended) return order(drawing, given);
      throw error;
    }) as ReturnType<Drawings[Name]>;

const needed = (picture: Promise<Uint8Array>): Promise<Uint8Array> =>
  picture.catch(() => {
    throw new Refusal(422, 'not_a_picture', 'That picture could not be read.');
  });

const jpeg = drawn('asJpeg');
const square = drawn('squarePicture');

/** The picture in the file as a JPEG, upright and without what the camera noted. */
export const asJpeg = (path: string) => needed(jpeg(path));
/** The middle of the picture in the file, as a square JPEG with sides of so many pixels. */
export const squarePicture = (path: string, side: number) => needed(square(path, side));

// Their descriptions stand where they are drawn.
export const smallPicture = drawn('smallPicture');
export const shownPicture = drawn('shownPicture');
export const pictureWithin = drawn('pictureWithin');
