/** Where Sibbo can listen. All that it has to know of calls and presentations is here. */
import type { Account, Member } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import type { Finder } from '#server/core/routes.ts';
import {
  callRow,
  needToBeIn,
  needToDecide,
  personIn,
  reachableCall,
  readsConversationOf,
  tellCall,
} from '#server/domains/calls/public/in-calls.ts';
import type { SummaryPlace } from '#shared/records/meetings.ts';
import { trackOwnerIdentity } from '#shared/vocabulary/calls.ts';
import { callAnnouncementText } from '#shared/vocabulary/meetings.ts';
import { SOMEBODY } from '../somebody.ts';

export type Place = {
  kind: 'call' | 'presentation';
  id: string;
  /** Who asks, at work in its organization. */
  member: Member;
};

/** Whose voice it is. */
type Speaker = { label: string; personId: string | null };

type Rules = {
  announcement: string;
  /** The condition on the table `listenings`. */
  isHere: (id: string) => Sql;
  /** Whether the person is there right now, so that they may know of Sibbo. */
  isIn: (place: Place) => boolean;
  /** Fails for those who do not decide about it. */
  needToDecide: (place: Place) => void;
  /** Where its summary goes, unless the host chooses another place. */
  summaryPlace: (place: Place) => SummaryPlace | null;
  speakerFor: (id: string, identity: string) => Speaker;
  /** Part of a write: Sibbo stands otherwise there, and everybody has to read it. */
  tell: (id: string) => void;
};

const reached = ({ id, member }: Place) => {
  const call = callRow(id);
  if (!call) throw new Error('There is no such call.');
  return { call, member };
};

export const placeRules: Record<Place['kind'], Rules> = {
  call: {
    announcement: callAnnouncementText,
    isHere: (id) => sql`callId = ${id}`,
    isIn: (place) => {
      try {
        needToBeIn(reached(place));
        return true;
      } catch {
        return false;
      }
    },
    needToDecide: (place) => needToDecide(reached(place)),
    summaryPlace: (place) => {
      const { call, member } = reached(place);
      if (!readsConversationOf(member, call)) return null;
      const { conversationId: id } = call;
      const row = get<{ kind: string }>(sql`select kind from conversations where id = ${id}`);
      return { kind: row?.kind === 'channel' ? 'channel' : 'chat', id };
    },
    speakerFor: (id, identity) => {
      const person = personIn(id, trackOwnerIdentity(identity));
      return { label: person?.name ?? SOMEBODY, personId: person?.membershipId ?? null };
    },
    tell: tellCall,
  },
  presentation: undefined as never,
};

/** For everyone who reaches the call. */
export const callPlace: Finder<Place, Account> = (id, account, path) => {
  const { call, member } = reachableCall(id, account, path);
  return { kind: 'call', id: call.id, member };
};
