/** Sibbo where it listens, as it is stored and as those who are there see it. */
import type { Member } from '#server/core/accounts.ts';
import { all, get, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { hasQimo } from '#server/domains/qimo/public/access.ts';
import { isWrittenDown } from '#server/domains/voice/public/sound.ts';
import type { CallSibboState, SibboInCall } from '#shared/records/listening.ts';
import type { MeetingRow } from '../meetings.ts';
import { type Place, placeRules } from './places.ts';

export type Listening = MeetingRow & {
  callId: string | null;
  presentationId: string | null;
  listen: SibboInCall['listen'];
  quietSince: string | null;
  awaitsWord: number;
};

export const listeningWhere = (condition: Sql): Listening | undefined =>
  get<Listening>(
    sql`select meetings.*, callId, presentationId, listen, quietSince, awaitsWord
        from listenings join meetings on meetings.id = meetingId where ${condition}`,
  );

export const sibboIn = ({ kind, id }: Pick<Place, 'kind' | 'id'>): Listening | undefined =>
  listeningWhere(sql`${placeRules[kind].isHere(id)} and endedAt is null`);

/** For what only its host does. */
export function ownSibbo(place: Place): Listening {
  const sibbo = sibboIn(place);
  if (sibbo?.hostId === place.member.membershipId) return sibbo;
  throw notFound('Sibbo is not here any more.');
}

export const placeOf = ({ callId, presentationId }: Listening): Pick<Place, 'kind' | 'id'> =>
  callId === null ? { kind: 'presentation', id: presentationId ?? '' } : { kind: 'call', id: callId };

export function presenceOf({ announcedAt, quietSince }: Listening): SibboInCall['state'] {
  if (announcedAt === null) return 'joining';
  // Somebody may have asked for a pause: it is one once whoever listens has stopped.
  return quietSince === null ? 'live' : 'paused';
}

/** Since when there is a pause that still lasts. */
export const pausedSince = ({ id }: Pick<Listening, 'id'>): string | null =>
  get<{ fromAt: string }>(sql`select fromAt from meetingPauses where meetingId = ${id} and toAt is null`)
    ?.fromAt ?? null;

/** Whether somebody has asked for one. */
export const isToPause = (sibbo: Pick<Listening, 'id'>): boolean => pausedSince(sibbo) !== null;

export async function stateFor(place: Place): Promise<CallSibboState> {
  const { member, kind } = place;
  const isHeard = !member.guest && hasQimo(member) && (await isWrittenDown());
  if (!placeRules[kind].isIn(place)) return { sibbo: null, canAdd: false };
  const sibbo = sibboIn(place);
  const canAdd = !sibbo && isHeard;
  return { sibbo: sibbo ? sibboFor(member, sibbo) : null, canAdd };
}

/** More of them than anybody reads are not sent with each look. */
const MOST_NOTES = 500;

function sibboFor({ membershipId, guest }: Member, sibbo: Listening): SibboInCall {
  const { id: meetingId, hostId, listen, announcement } = sibbo;
  const mine = hostId === membershipId;
  const host = get<{ name: string }>(sql`select ${memberName(sql`${hostId}`)} as name`);
  // Checks are for the host alone, and guests know nothing of the notes.
  const notes = guest
    ? []
    : all<SibboInCall['notes'][number]>(
        sql`select * from (
              select n, at, label, text from meetingNotes
              where meetingId = ${meetingId} and (${mine} or label <> 'check') order by n desc limit ${MOST_NOTES})
            order by n`,
      );
  return {
    state: presenceOf(sibbo),
    mine,
    listen,
    meetingId,
    announcement,
    notes,
    host: { name: host?.name ?? '' },
  };
}
