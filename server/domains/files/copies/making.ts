/**
 * Copies that other programs make of files. Whoever needs one asks for it; it is made as soon as its program is free, also
 * when the server was stopped meanwhile.
 *
 *   const film = copyMaker({ name: 'film', program: 'ffmpeg', make: async (file, signal) => { … }, … });
 *   askForCopy(film, fileId);       // inside of `write`
 */
import { now, whenClockMoves } from '#server/core/clock.ts';
import { all, anyOf, get, run, type Sql, sql, update, whenWritten, write } from '#server/core/database.ts';
import { hasProgram } from '#server/core/files/programs.ts';
import type { StoredFile } from '#server/core/files.ts';
import { note, onceThereIsRoom } from '#server/core/no-room.ts';
import { tellOfArrival } from '../arrivals.ts';

type Maker = {
  name: string;
  /** None where the server does it alone. */
  program?: string;
  /** What is told when the server starts without the program. */
  without?: string;
  /** It starts with it: asks for what could not be made before. */
  askForLeft?: () => void;
  make: (file: StoredFile, signal: AbortSignal) => Promise<void>;
  /**
   * For what nobody waits for and no page shows: one file at a time, the newest first, so that nobody's new ones wait for the old ones
   * of others. What is asked for without `askForCopy` is found too. Answers whose turn it may be now, as a condition on `files` and
   * `fileCopies`. Without the program they go on waiting.
   */
  inGoodTime?: () => Sql;
  /** A file that takes longer than this waits for no other and no other for it: such files have a place of their own, one at a time. */
  quickMs?: number;
};
export type MakingState = 'waiting' | 'ready' | 'failed';

/** What takes the whole server along with it each time is given up. */
const MOST_TRIES = 3;

const makers: Maker[] = [];
/**
 * On so many files each program works at once, each of another organization: somebody who waits for a page does not wait
 * for a film, and nobody waits for all the films of others.
 */
const AT_ONCE = 3;

/** A server that has just started has better things to do. */
const FIRST_LOOK_MS = 60_000;
const LOOK_MS = 10_000;

type Work = { maker: Maker; organizationId: string; fileId: string; isSlow: boolean; done: Promise<void> };
const underway = new Set<Work>();
/** The organizations, whose turn was longest ago first. */
const turns = new Set<string>();
let stopping: AbortController | undefined;
/** Of each maker, the files that took too long beside others, until they are done. */
const slowFiles = new Map<Maker, Set<string>>();

export function copyMaker(maker: Maker): Maker {
  makers.push(maker);
  return maker;
}

export function startMaking(): () => void {
  const ending = new AbortController();
  stopping = ending;
  for (const maker of makers) void beginWith(maker, ending.signal);
  return () => ending.abort();
}

async function beginWith(maker: Maker, ending: AbortSignal): Promise<void> {
  const { program, without, askForLeft, inGoodTime } = maker;
  if (!inGoodTime) goOn(maker);
  const isThere = program === undefined || (await hasProgram(program));
  if (!isThere && without) console.warn(without);
  if (isThere && !ending.aborted) askForLeft?.();
  if (isThere && inGoodTime) keepLooking(maker, ending);
}

function keepLooking(maker: Maker, ending: AbortSignal): void {
  if (ending.aborted) return;
  let timer = setTimeout(look, FIRST_LOOK_MS);
  function look(): void {
    clearTimeout(timer);
    goOn(maker);
    timer = setTimeout(look, LOOK_MS);
  }
  const forget = whenClockMoves(look);
  ending.addEventListener('abort', () => {
    clearTimeout(timer);
    forget();
  });
}

/** Resolves once no program is at work. */
export async function makingSettled(): Promise<void> {
  // The next one begins as soon as one is done.
  while (underway.size > 0) await Promise.all([...underway].map(({ done }) => done));
}

/** Part of a write. Asked again, it changes nothing: what could not be made once is not tried again. */
export function askForCopy(maker: Maker, fileId: string): void {
  run(
    sql`insert into fileCopies (fileId, copy, state, askedAt) values (${fileId}, ${maker.name}, 'waiting', ${now()})
        on conflict do nothing`,
  );
  whenWritten(() => goOn(maker));
}

export const makingState = ({ name }: Maker, fileId: string): MakingState | undefined =>
  get<{ state: MakingState }>(sql`select state from fileCopies where fileId = ${fileId} and copy = ${name}`)
    ?.state;

function goOn(maker: Maker): void {
  if (!stopping || stopping.signal.aborted) return;
  const works = [...underway].filter((work) => work.maker === maker);
  const busy = works.filter(({ isSlow }) => !isSlow).map((work) => work.organizationId);
  const slow = works.some(({ isSlow }) => isSlow)
    ? undefined
    : nextSlow(maker, [...(slowFiles.get(maker) ?? [])]);
  const next = slow ?? (maker.inGoodTime ? newest(maker, busy.length) : longestWaiting(maker, busy));
  if (!next) return;
  begin(maker, next, { isSlow: slow !== undefined, ending: stopping.signal });
  goOn(maker);
}

function begin(maker: Maker, file: Waiting, { isSlow, ending }: { isSlow: boolean; ending: AbortSignal }) {
  const { id: fileId, organizationId } = file;
  if (!isSlow) {
    turns.delete(organizationId);
    turns.add(organizationId);
  }
  const leaving = new AbortController();
  const makeWay = () => {
    slowFiles.set(maker, (slowFiles.get(maker) ?? new Set()).add(fileId));
    // It goes on where it is, if there is no other slow one.
    if ([...underway].some((other) => other.maker === maker && other.isSlow)) leaving.abort();
    else work.isSlow = true;
    goOn(maker);
  };
  const timer = isSlow || !maker.quickMs ? undefined : setTimeout(makeWay, maker.quickMs);
  const done = makeOne(maker, file, AbortSignal.any([ending, leaving.signal])).finally(() => {
    clearTimeout(timer);
    underway.delete(work);
    if (!leaving.signal.aborted) slowFiles.get(maker)?.delete(fileId);
    goOn(maker);
  });
  const work: Work = { maker, organizationId, fileId, isSlow, done };
  underway.add(work);
}

const nextSlow = ({ name }: Maker, slow: readonly string[]): Waiting | undefined =>
  slow.length > 0
    ? get<Waiting>(
        sql`select files.*, tries from fileCopies join files on files.id = fileId
            where copy = ${name} and state = 'waiting' and fileId in ${anyOf(slow)}
              and fileId not in ${anyOf([...underway].map(({ fileId }) => fileId))}
            order by askedAt limit 1`,
      )
    : undefined;

/** Of the files that wait. */
const notSlow = (maker: Maker): Sql => sql`fileId not in ${anyOf([...(slowFiles.get(maker) ?? [])])}`;

type Waiting = StoredFile & { tries: number };

const newest = (maker: Maker, underwayNow: number): Waiting | undefined =>
  maker.inGoodTime && underwayNow === 0
    ? get<Waiting>(
        sql`select files.*, tries from fileCopies cross join files on files.id = fileId
            where copy = ${maker.name} and state = 'waiting' and ${maker.inGoodTime()} and ${notSlow(maker)}
              and fileId not in (select fileId from fileArrivals)
            order by askedAt desc limit 1`,
      )
    : undefined;

function longestWaiting(maker: Maker, busy: readonly string[]): Waiting | undefined {
  const organizationId = busy.length < AT_ONCE ? nextInTurn(maker, busy) : undefined;
  if (organizationId === undefined) return undefined;
  return get<Waiting>(
    sql`select files.*, tries from fileCopies join files on files.id = fileId
        where copy = ${maker.name} and state = 'waiting' and organizationId = ${organizationId} and ${notSlow(maker)}
        order by askedAt limit 1`,
  );
}

function nextInTurn(maker: Maker, busy: readonly string[]): string | undefined {
  const waiting = all<{ organizationId: string }>(
    sql`select organizationId from fileCopies join files on files.id = fileId
        where copy = ${maker.name} and state = 'waiting' and organizationId not in ${anyOf(busy)} and ${notSlow(maker)}
        group by organizationId order by min(askedAt)`,
  ).map(({ organizationId }) => organizationId);
  return waiting.find((id) => !turns.has(id)) ?? [...turns].find((id) => waiting.includes(id));
}

async function makeOne(
  { name, make, inGoodTime }: Maker,
  { tries, ...file }: Waiting,
  signal: AbortSignal,
): Promise<void> {
  const change = (changes: { tries?: number; state?: MakingState }) =>
    update('fileCopies', changes, sql`fileId = ${file.id} and copy = ${name}`);
  await note(() => change({ tries: tries + 1 }));
  let state: MakingState = 'ready';
  try {
    // The server may have been told to stop meanwhile.
    signal.throwIfAborted();
    if (tries >= MOST_TRIES) throw new Error('The server stopped each time.');
    // Nobody asks for it again.
    if (inGoodTime) await onceThereIsRoom(() => make(file, signal));
    else await make(file, signal);
  } catch (error) {
    if (signal.aborted) {
      // The next start goes on with it, and this one does not count: films may take longer than a server runs.
      write(() => change({ tries }));
      return;
    }
    state = 'failed';
    // What fails in another thread may come from there as a plain record.
    const { message = String(error) } = error as Partial<Error>;
    console.warn(`The copy “${name}” of a file could not be made. ${message}`);
  }
  await note(() => {
    change({ state });
    // Whoever looks at something with the file reads it again.
    if (!inGoodTime) tellOfArrival(file.id, 'ready');
  });
}
