/** What the AI engine gets to know when somebody asks Sibbo something, before it looks anything up. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, sql } from '#server/core/database.ts';
import { startOfTodayIn, todayIn } from '#server/core/days.ts';
import { readableConversation, readableMessages } from '#server/domains/chat/public/access.ts';
import { placedMessages, unreadDirect } from '#server/domains/chat/public/message-lines.ts';
import { currencyOf } from '#server/domains/crm/public/money.ts';
import { nameWords } from '#server/domains/people/public/called.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import { firstNameOf } from '#server/domains/people/public/members.ts';
import { zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import { answerableCount } from '#server/domains/tickets/public/for-today.ts';
import type { CrmRights } from '#shared/rules/crm-work.ts';
import type { SibboChatRequest } from '#shared/rules/sibbo.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import { AGENT_VERSION, type AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { doorOf } from './actions/doors.ts';
import { firstNameFor } from './day.ts';
import { memoriesForEngine } from './memories.ts';
import { canLookUp } from './status.ts';

/**
 * clientKey stays out, because askSibbo hands it to answerOf as the key of the work. What is left
 * here is the question itself, which the work carries along and recordFor reads.
 */
export type Asked = Omit<SibboChatRequest, 'clientKey'>;

/**
 * `card`: the one whose words are to be written anew. `cards`: those that make way for the answer's. An answer to one customer is
 * written without what else was talked about.
 */
export function recordFor(
  member: Member,
  asked: Asked,
  card: Proposed | null,
  isForOneCustomer: boolean,
  crm: CrmRights,
  cards: readonly Proposed[],
): AgentEngineInput {
  const { ask, words, english, focus, leftOut } = asked;
  // An optional field is spread in just where it holds something, so with no card, no cards or an
  // empty leftOut the key is absent, not null. For one customer, history and place are emptied
  // before questionRecord sees them, so placeFor does not even run. The refs are set after the
  // spread and win over a field of that name: a lone card is called card, and the waiting ones
  // card1, card2 and so on in their order.
  return {
    version: AGENT_VERSION,
    ask,
    ...questionRecord(member, isForOneCustomer ? { ...asked, history: [], place: null } : asked),
    ...(english && { english }),
    language: languageOf(member.membershipId),
    focus,
    abilities: {
      tickets: member.permissions.includes('ticket.view'),
      crm: crm.member,
      money: crm.money,
      meetings: canLookUp('meetings.search'),
      boards: doorOf('board.make') !== undefined,
      files: canLookUp('files.search'),
      calendar: canLookUp('calendar.events'),
    },
    ...(crm.money && { currency: currencyOf(member.organizationId) }),
    rounds: [],
    me: { memories: memoriesForEngine(member, words) },
    team: teamOf(member, words),
    ...(card && { card: { ...card, ref: 'card' } }),
    ...(cards.length > 0 && { cards: cards.map((one, place) => ({ ...one, ref: `card${place + 1}` })) }),
    ...(leftOut.length > 0 && { leftOutIds: leftOut }),
  };
}

/** What every question comes with, in the simple chat, too. */
export function questionRecord(
  member: Member,
  { ask, words, history, place, zone: asked }: Pick<Asked, 'ask' | 'words' | 'history' | 'place' | 'zone'>,
) {
  const { membershipId } = member;
  // One zone serves both the date in when and the counts of dayCounts, so today means the same day
  // in both.
  const zone = zoneFor(member, asked);
  // The row may be absent, which is why name and nickname are read with fallbacks below: an empty
  // name, and null for the nickname.
  const names = get<{ vavado: string; nickname: string | null }>(
    sql`select organizations.name as vavado, nickname
        from memberships join organizations on organizations.id = organizationId where memberships.id = ${membershipId}`,
  );
  // A lone half of a surrogate pair in a history text is replaced by toWellFormed. A null place
  // stays null. The day is counted for the asks day and ideas alone, and the others are spared its
  // queries.
  return {
    words,
    history: history.map(({ from, text }) => ({ from, text: text.toWellFormed() })),
    person: { firstName: firstNameFor(member)?.slice(0, 80) ?? null, nickname: names?.nickname ?? null },
    vavado: { name: (names?.vavado ?? '').slice(0, 160) },
    when: { today: todayIn(zone), timeZone: zone, now: now() },
    place: place && placeFor(member, place),
    day: ask === 'day' || ask === 'ideas' ? dayCounts(member, zone) : null,
  };
}

function placeFor(member: Member, { kind, id }: NonNullable<Asked['place']>): AgentEngineInput['place'] {
  const { name } = readableConversation(id, member);
  // Takes the newest messages that stand in the conversation itself: replies within a thread,
  // system lines and deleted ones are left out, and readableMessages narrows it to what this
  // member may read.
  const latest = all<{ id: string }>(
    sql`select id from messages
        where conversationId = ${id} and parentId is null and kind <> 'system' and deletedAt is null
          and ${readableMessages(member)}
        order by seq desc limit ${limits.placeMessages}`,
  );
  // The query had to go backwards to find the newest, and the engine reads forwards. With seq 7, 8
  // and 9 and a limit of two, it gives 9, 8, and they are turned to 8, 9.
  const messages = placedMessages(member, latest.map((message) => message.id).toReversed(), limits.placeText);
  // The cut counts UTF-16 units and can split an emoji in two, so toWellFormed comes after slice
  // and not before it.
  return {
    kind,
    name: name?.slice(0, 120) ?? null,
    messages: messages.map(({ author, at, text }) => ({
      who: (author?.name ?? '').slice(0, 80),
      text: text.slice(0, limits.placeText).toWellFormed(),
      at,
    })),
  };
}

/**
 * The engine knows three roles, so manager and read_only both count as staff. Being a Record over
 * MemberRole, it stops compiling when a role is added without an entry here.
 */
const ROLES: Record<MemberRole, 'owner' | 'admin' | 'staff'> = {
  owner: 'owner',
  admin: 'admin',
  manager: 'staff',
  staff: 'staff',
  read_only: 'staff',
};

/** Of a large team, those whom the words name come first. */
function teamOf({ organizationId, membershipId }: Member, words: string): AgentEngineInput['team'] {
  // The comparison yields 1 for the asker and 0 for everybody else, so descending order puts the
  // asker first and the others follow by name. Guests are left out.
  const people = all<{ id: string; name: string; role: MemberRole; nickname: string | null }>(
    sql`select members.id, displayName as name, members.role, members.nickname
        from members join users on users.id = userId
        where organizationId = ${organizationId} and not guest
        order by members.id = ${membershipId} desc, displayName`,
  );
  // Names in the words matter just where the team is larger than the limit. Otherwise the set
  // stays empty, and the order of the query stands.
  const said = new Set(people.length > limits.team ? nameWords(words) : []);
  // One shared word is enough, from the name or the nickname: Ben in the words finds Ben Ray.
  const isNamed = ({ name, nickname }: (typeof people)[number]) =>
    nameWords(`${name} ${nickname ?? ''}`).some((word) => said.has(word));
  const first = said.size > 0 ? people.filter((person) => person.id === membershipId || isNamed(person)) : [];
  // The set keeps the first place of each person, as both lists hold the same objects. With a
  // limit of three, a team of Ann, Ben, Cleo and Dan, and Ann asking about Dan, first is Ann, Dan,
  // and chosen becomes Ann, Dan, Ben.
  const chosen = [...new Set([...first, ...people])].slice(0, limits.team);
  return chosen.map(({ id, name, role, nickname }) => ({
    id,
    firstName: firstNameOf(name).slice(0, limits.teamName),
    name: name.slice(0, 160).toWellFormed(),
    role: ROLES[role],
    nickname,
    me: id === membershipId,
  }));
}

function dayCounts(member: Member, zone: string): AgentEngineInput['day'] {
  const { organizationId, membershipId } = member;
  const today = startOfTodayIn(zone);
  // Tickets are counted once however many emails went out: three emails on one ticket are one
  // answered. Automatic replies, and what colleagues wrote, do not count.
  const counts = get<{ answered: number; calls: number; mentions: number }>(
    sql`select
          (select count(distinct ticketId) from ticketMessages
            where organizationId = ${organizationId} and at >= ${today} and kind = 'out' and via = 'email'
              and autoReply = 0 and authorId = ${membershipId}) as answered,
          (select count(*) from callMembers join calls on calls.id = callId
            where membershipId = ${membershipId} and answeredAt >= ${today}) as calls,
          (select count(*) from notifications
            where membershipId = ${membershipId} and kind = 'mention' and at >= ${today}) as mentions`,
  );
  return {
    ticketsOpen: answerableCount(member),
    ticketsAnsweredToday: counts?.answered ?? 0,
    callsToday: counts?.calls ?? 0,
    unreadChats: unreadDirect(member).length,
    mentionsToday: counts?.mentions ?? 0,
  };
}
