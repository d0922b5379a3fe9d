/** Where Sibbo can listen. All that it has to know of calls and presentations is here. */
import type { Account, Member } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { atWork, type Finder } from '#server/core/routes.ts';
import {
  callRow,
  letAssistantIn,
  needToBeIn,
  needToDecide,
  personIn,
  reachableCall,
  readsConversationOf,
  takeAssistantOut,
  tellCall,
} from '#server/domains/calls/public/in-calls.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import {
  isPresented,
  letAssistantIn as letIntoPresentation,
  memberAt,
  presentedBy,
  takeAssistantOut as takeOutOfPresentation,
  tellOfAssistant,
} from '#server/domains/presentations/public/assistant.ts';
import type { CallLiveAccess } from '#shared/records/calls.ts';
import type { SibboInCall } from '#shared/records/listening.ts';
import type { SummaryPlace } from '#shared/records/meetings.ts';
import { trackOwnerIdentity } from '#shared/vocabulary/calls.ts';
import { callAnnouncementText } from '#shared/vocabulary/meetings.ts';
import { sibboNoticeText } from '#shared/vocabulary/presentations.ts';

export type Place = {
  kind: 'call' | 'presentation';
  id: string;
  /** Who asks, at work in its organization. */
  member: Member;
};

/** Whose voice it is, where the server knows them. */
type Speaker = { label: string | undefined; personId: string | null };
type Host = { organizationId: string; hostId: string };

type Rules = {
  announcement: string;
  /** The condition on the table `listenings`. */
  isHere: (id: string) => Sql;
  /** Whether the person is there right now, so that they may know of Sibbo. */
  isIn: (place: Place) => boolean;
  /** Whether its host can hear and be heard there, and has not put it on hold. */
  isHostThere: (id: string, hostId: string) => boolean;
  /** Fails for those who do not decide about it. */
  needToDecide: (place: Place) => void;
  /** Where its summary goes, unless the host chooses another place. */
  summaryPlace: (place: Place) => SummaryPlace | null;
  speakerFor: (id: string, identity: string, host: Host) => Speaker;
  /** For a page of this server, which joins as Sibbo itself. */
  letAssistantIn: (id: string) => Promise<CallLiveAccess>;
  /** Part of a write. */
  takeAssistantOut: (id: string) => void;
  /** Part of a write: Sibbo stands otherwise there, and everybody has to read it. */
  tell: (id: string, presence: SibboInCall['state'] | null) => void;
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
    isHostThere: (id, hostId) => personIn(id, hostId)?.held === 0,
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
      return { label: person?.name, personId: person?.membershipId ?? null };
    },
    letAssistantIn,
    takeAssistantOut,
    tell: tellCall,
  },
  presentation: {
    announcement: sibboNoticeText,
    isHere: (id) => sql`presentationId = ${id}`,
    // Those who follow hear of it from their room, or with the state of the slides.
    isIn: ({ id }) => isPresented(id),
    isHostThere: () => true,
    needToDecide: ({ id }) => {
      if (!isPresented(id)) throw notFound('This presentation has ended.');
    },
    summaryPlace: () => null,
    speakerFor: (_, identity, { organizationId, hostId }) => {
      const [member] = namedMembers(organizationId, [memberAt(identity, hostId) ?? '']);
      return { label: member?.name, personId: member?.membershipId ?? null };
    },
    letAssistantIn: letIntoPresentation,
    takeAssistantOut: takeOutOfPresentation,
    tell: (id, presence) => tellOfAssistant(id, presence === 'joining' ? null : presence),
  },
};

/** For whoever presents it. */
export const presentationPlace: Finder<Place, Account> = (id, account) => {
  const { organizationId } = presentedBy(account, id);
  return { kind: 'presentation', id, member: atWork({ ...account, organizationId }) };
};

/** For everyone who reaches the call. */
export const callPlace: Finder<Place, Account> = (id, account, path) => {
  const { call, member } = reachableCall(id, account, path);
  return { kind: 'call', id: call.id, member };
};
