/** What people say where Sibbo listens: a piece for each time that one of them talks. */
import { nowInMs } from '#server/core/clock.ts';
import type { ListeningBeat } from '#shared/records/listening.ts';
import type { HeardPieceHeaders } from '#shared/rules/meetings.ts';
import { listenSettings } from '#shared/vocabulary/listening.ts';
import { keepPiece } from '../pieces.ts';
import { SOMEBODY } from '../somebody.ts';
import { beatFor } from './life.ts';
import { type Place, placeRules } from './places.ts';
import { countsAt, ownSession } from './sessions.ts';

const LONGEST_NAME = 80;

function nameIn(header: string): string {
  try {
    return decodeURIComponent(header).trim().slice(0, LONGEST_NAME).toWellFormed();
  } catch {
    return '';
  }
}

/** `place`: from where it is sent, by Sibbo's host. What was said before the end belongs to it, however late it comes. */
export async function takeHeard(
  place: Place,
  headers: HeardPieceHeaders,
  request: Request,
): Promise<ListeningBeat> {
  const { [listenSettings.sessionHeader]: session, [listenSettings.speakerHeader]: identity } = headers;
  const { 'x-audio-seq': seq, 'x-audio-seconds': seconds, 'x-audio-at': at } = headers;
  const { sibbo, turn } = ownSession(place, session);
  const from = Math.min(Date.parse(turn.startedAt) + at * 1000, nowInMs());
  // Otherwise another device of the host has heard the same.
  if (countsAt(turn, new Date(from).toISOString())) {
    const known = placeRules[place.kind].speakerFor(place.id, identity, sibbo);
    const label = known.label ?? (nameIn(headers['x-speaker-name']) || SOMEBODY);
    const speaker = { ...known, label, from };
    const sound = { seq, seconds, type: headers['content-type'], isGoingOn: false, device: session, speaker };
    await keepPiece(sibbo, sound, request);
  }
  const { turn: now, sibbo: known } = ownSession(place, session);
  return beatFor(known, now);
}
