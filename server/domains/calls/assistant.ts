/** The assistant's own place in the room of a call: a page of this server that listens for somebody whose device cannot. */
import { get, insert, run, sql, whenWritten, write } from '#server/core/database.ts';
import { keyedRoutes } from '#server/core/keyed-routes.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { hasLiveKit, liveKitToken, removeFromLiveKitRoom } from '#server/core/live-kit.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import type { CallLiveAccess } from '#shared/records/calls.ts';
import { roomSignalsRule } from '#shared/rules/media-rooms.ts';
import { sibboIdentity } from '#shared/vocabulary/meetings.ts';
import { callRow } from './calls.ts';
import { assistantsRoom, tellRoom } from './rooms.ts';

const ROOM_PATH = '/api/call-assistant';

/** How its page gets there. The one that was there before is out. */
export async function letAssistantIn(callId: string): Promise<CallLiveAccess> {
  // With LiveKit the token itself lets the assistant in, so no row is stored. The identity is the
  // same each time, and LiveKit puts out whoever was in the room under it before.
  if (hasLiveKit()) {
    const token = await liveKitToken({ room: callId, identity: sibboIdentity, name: 'Sibbo' });
    return { url: settings.liveKit.url, token };
  }
  const token = newKey();
  write(() => {
    // Has to come before the insert: it marks each row of the call whose `gone` is null, so
    // afterwards it would mark the newcomer too.
    takeAssistantOut(callId);
    insert('callAssistants', { callId, keyHash: hashOf(token) });
  });
  return { url: ROOM_PATH, token };
}

/** Part of a write. */
export function takeAssistantOut(callId: string): void {
  run(sql`update callAssistants set gone = 'left' where callId = ${callId} and gone is null`);
  // Waits for the write, so that nobody hears of a change that may still be undone.
  whenWritten(() => {
    tellRoom(callId);
    removeFromLiveKitRoom(callId, [sibboIdentity]);
  });
}

export type Assistant = { id: number; callId: string; gone: 'left' | null };

function assistantOfKey(key: string): Assistant {
  // The table holds hashes, so a key that comes in is hashed before it is looked up.
  const assistant = get<Assistant>(sql`select * from callAssistants where keyHash = ${hashOf(key)}`);
  if (!assistant) throw new Refusal(403, 'no_call', 'The assistant is not in this call any more.');
  return assistant;
}

const keyedRoute = keyedRoutes(ROOM_PATH, assistantOfKey);

/**
 * What `openStream` gets last is true once the call has ended, and also for a call without a row,
 * since undefined is not null either.
 */
export const assistantRoutes = [
  keyedRoute('GET', '', {}, () => ({})),
  keyedRoute('GET', '/signals', {}, ({ person, request }) =>
    assistantsRoom.openStream(person, request, callRow(person.callId)?.endedAt !== null),
  ),
  keyedRoute('POST', '/signals', { body: roomSignalsRule }, ({ person, body }) =>
    assistantsRoom.passSignals(person, body.to, body.signals),
  ),
];
