/**
 * Copies that other programs make of files. Whoever needs one asks for it; it is made as soon as its program is free, also
 * when the server was stopped meanwhile.
 *
 *   const film = copyMaker({ name: 'film', program: 'ffmpeg', make: async (file, signal) => { … }, … });
 *   askForCopy(film, fileId);       // inside of `write`
 */
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { hasProgram } from '#server/core/files/programs.ts';
import type { StoredFile } from '#server/core/files.ts';
import { note } from '#server/core/no-room.ts';
import { tellOfArrival } from '../arrivals.ts';

type Maker = {
  name: 'film' | 'pdf';
  /** What is told when the server starts without the program. */
  program: string;
  without: string;
  make: (file: StoredFile, signal: AbortSignal) => Promise<void>;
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

type Work = { maker: Maker; organizationId: string; done: Promise<void> };
const underway = new Set<Work>();
/** The organizations, whose turn was longest ago first. */
const turns = new Set<string>();
let stopping: AbortController | undefined;

export function copyMaker(maker: Maker): Maker {
  makers.push(maker);
  return maker;
}

export function startMaking(): () => void {
  const ending = new AbortController();
  stopping = ending;
  for (const maker of makers) {
    goOn(maker);
    void hasProgram(maker.program).then((isThere) => isThere || console.warn(maker.without));
  }
  return () => ending.abort();
}

/** Resolves once no program is at work. */
export async function makingSettled(): Promise<void> {
  await Promise.all([...underway].map(({ done }) => done));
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
  const busy = [...underway].filter((work) => work.maker === maker).map((work) => work.organizationId);
  const organizationId = busy.length < AT_ONCE ? nextInTurn(maker, busy) : undefined;
  if (organizationId === undefined) return;
  const next = get<StoredFile & { tries: number }>(
    sql`select files.*, tries from fileCopies join files on files.id = fileId
        where copy = ${maker.name} and state = 'waiting' and organizationId = ${organizationId}
        order by askedAt limit 1`,
  );
  if (!next) return;
  turns.delete(organizationId);
  turns.add(organizationId);
  const done = makeOne(maker, next, stopping.signal).finally(() => {
    underway.delete(work);
    goOn(maker);
  });
  const work = { maker, organizationId, done };
  underway.add(work);
  goOn(maker);
}

function nextInTurn({ name }: Maker, busy: readonly string[]): string | undefined {
  const waiting = all<{ organizationId: string }>(
    sql`select organizationId from fileCopies join files on files.id = fileId
        where copy = ${name} and state = 'waiting' and organizationId not in ${anyOf(busy)}
        group by organizationId order by min(askedAt)`,
  ).map(({ organizationId }) => organizationId);
  return waiting.find((id) => !turns.has(id)) ?? [...turns].find((id) => waiting.includes(id));
}

async function makeOne(
  { name, make }: Maker,
  { tries, ...file }: StoredFile & { tries: number },
  signal: AbortSignal,
): Promise<void> {
  const change = (changes: { tries?: number; state?: MakingState }) =>
    update('fileCopies', changes, sql`fileId = ${file.id} and copy = ${name}`);
  write(() => change({ tries: tries + 1 }));
  let state: MakingState = 'ready';
  try {
    if (tries >= MOST_TRIES) throw new Error('The server stopped each time.');
    await make(file, signal);
  } catch (error) {
    if (signal.aborted) {
      // The next start goes on with it, and this one does not count: films may take longer than a server runs.
      write(() => change({ tries }));
      return;
    }
    state = 'failed';
    console.warn(`A file could not be turned into a ${name}. ${error}`);
  }
  await note(() => {
    change({ state });
    // Whoever looks at something with the file reads it again.
    tellOfArrival(file.id, 'ready');
  });
}
