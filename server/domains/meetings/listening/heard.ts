/** What people say where Sibbo listens: a piece for each time that one of them talks. */
import { nowInMs } from '#server/core/clock.ts';
import { keepFile, removeFile } from '#server/core/files.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import type { ListeningBeat } from '#shared/records/listening.ts';
import type { HeardPieceHeaders } from '#shared/rules/meetings.ts';
import { listenSettings } from '#shared/vocabulary/listening.ts';
import { keepPiece } from '../pieces.ts';
import { standingFor } from './life.ts';
import { type Place, placeRules } from './places.ts';
import { countsAt, ownSession } from './sessions.ts';

/** Ten seconds take 320 KB. */
const MOST_BYTES = 1024 * 1024;

/** `place`: from where it is sent, by Sibbo's host. What was said before the end belongs to it, however late it comes. */
export async function takeHeard(
  place: Place,
  headers: HeardPieceHeaders,
  request: Request,
): Promise<ListeningBeat> {
  const { [listenSettings.sessionHeader]: session, [listenSettings.speakerHeader]: identity } = headers;
  const { 'x-audio-seq': seq, 'x-audio-seconds': seconds, 'x-audio-at': at } = headers;
  const { sibbo, turn } = ownSession(place, session);
  const file = { organizationId: sibbo.organizationId, name: `heard-${seq}` };
  return keepFile(uploadOf(request, MOST_BYTES), file, ({ id: fileId }) => {
    const from = Math.min(Date.parse(turn.startedAt) + at * 1000, nowInMs());
    // Another device of the host has heard the same.
    if (!countsAt(turn, new Date(from).toISOString())) removeFile(fileId);
    else {
      const span = { from, to: from + seconds * 1000 };
      const who = placeRules[place.kind].speakerFor(place.id, identity);
      keepPiece(sibbo, { seq, seconds, type: headers['content-type'], fileId, span, who });
    }
    return { state: standingFor(sibbo, turn) };
  });
}
