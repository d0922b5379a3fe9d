/**
 * Screens that show a board without anybody signing in on them. A screen shows a code and asks again and again what came
 * of it; a member who types the code on their own device puts a board there.
 */
import { nowInMs } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { newKey } from '#server/core/keys.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { callerAddress, networkOf } from '#server/core/requests/callers.ts';
import { wrongCodes } from '#server/core/wrong-codes.ts';
import type { TvPairing, TvState } from '#shared/records/boards.ts';
import { boardRow } from './boards.ts';
import { newCode } from './entrances.ts';
import { limits } from './limits.ts';
import { isPresentOn } from './live.ts';
import { addTv, keepKey, type OnBoard, peopleOf } from './people.ts';

const LIFE_MS = 10 * 60_000;
/** At a time, of one network: a school has many screens, and memory has an end. */
const MOST_PAIRINGS = 500;

type Pairing = {
  code: string;
  expires: number;
  network: string;
  /** The board that was put there, and the key by which the screen reaches it. */
  joined?: { boardId: string; key: string };
};

/** By the secret with which the screen asks. All live equally long, so the oldest stand first. */
const pairings = new Map<string, Pairing>();

function forgetOldPairings(): void {
  for (const [pairKey, { expires }] of pairings) {
    if (expires > nowInMs()) break;
    pairings.delete(pairKey);
  }
}

export function startPairing(request: Request): TvPairing {
  forgetOldPairings();
  const network = networkOf(callerAddress(request) ?? '');
  const theirs = [...pairings.values()].filter((pairing) => pairing.network === network);
  if (theirs.length >= MOST_PAIRINGS) {
    throw new Refusal(429, 'busy', 'Too many screens ask for a code. Wait a few minutes.');
  }
  const taken = new Set([...pairings.values()].map(({ code }) => code));
  let pairCode = newCode();
  while (taken.has(pairCode)) pairCode = newCode();
  const pairKey = newKey();
  pairings.set(pairKey, { code: pairCode, expires: nowInMs() + LIFE_MS, network });
  return { pairKey, pairCode };
}

/** An answer that gets lost is asked for again, so the board stays in it until the pairing is over. */
export function pairingState(pairKey: string): TvState {
  forgetOldPairings();
  const pairing = pairings.get(pairKey);
  if (!pairing) throw notFound('This code is not good any more.');
  const { joined } = pairing;
  return joined ? { state: 'joined', ...joined } : { state: 'waiting', key: null };
}

const wrong = wrongCodes(30);

/** The screen shows what members see, so only a member can put a board there. */
export function putOnTv(person: OnBoard, pairCode: string): void {
  const { boardId, membershipId } = person;
  // A draft is its person's alone.
  if (!membershipId || boardRow(boardId).draftOf) throw forbidden('You cannot do that on this board.');
  wrong.refuseGuessing(membershipId);
  forgetOldPairings();
  const pairing = pairings.values().find(({ code }) => code === pairCode);
  // Whoever did not get the answer presses again.
  if (pairing?.joined?.boardId === boardId) return;
  if (!pairing || pairing.joined) {
    wrong.note(membershipId);
    throw notFound('No screen shows this code. Codes change every 10 minutes and work once.');
  }
  const key = newKey();
  write(() => {
    makeRoomForScreen(boardId);
    keepKey(key, addTv(boardId, membershipId), null);
  });
  pairing.joined = { boardId, key };
}

/** Screens that are on, and so many that were: one that lost its connection comes back with its key. */
const KEPT_SCREENS = 20;

/** Part of a write. */
export function makeRoomForScreen(boardId: string): void {
  const isPresent = isPresentOn(boardId);
  const screens = peopleOf(boardId).filter(({ kind }) => kind === 'tv');
  const away = screens.filter(({ id }) => !isPresent(id));
  if (screens.length - away.length >= limits.screens) {
    throw new Refusal(409, 'full', `This board is on ${limits.screens} TVs already.`);
  }
  for (const { id } of away.slice(0, -KEPT_SCREENS)) run(sql`delete from boardPeople where id = ${id}`);
}
