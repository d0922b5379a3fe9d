/**
 * Calls between colleagues.
 *
 * calls.ts        calls as they are stored; `settle` is the end of every change
 * life.ts         what people do: start, ring, join, hold, merge, leave
 * minding.ts      what ends by itself; beats.ts knows who is still there
 * access.ts       who reaches a call; devices.ts has the keys by which devices do
 * record.ts       a call as one person sees it; card.ts: on its message
 * assistant.ts    a page that listens there for somebody whose device cannot
 * rooms.ts        lets the pages of a call find each other; live-access.ts tells them how
 */
import { all, sql, whenWritten } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { readableConversations } from '#server/domains/chat/public/access.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { assistantRoutes } from './assistant.ts';
import { type CallRow, endCall, personIn } from './calls.ts';
import { callCard } from './card.ts';
import { deviceRoutes } from './device-routes.ts';
import { leaveCall, stopRinging } from './life.ts';
import { look, mindCalls } from './minding.ts';
import { callRoutes } from './routes.ts';
import { callTables } from './tables.ts';

export const domain: Domain = {
  name: 'calls',
  after: ['chat', 'notifications'],
  tables: callTables,
  start: mindCalls,
  messageCards: { call: callCard },
  greet: ({ userId }) => {
    const ringing = all<{ callId: string; conversationId: string }>(
      sql`select callId, conversationId from callMembers join memberships on memberships.id = membershipId
            join calls on calls.id = callId
          where userId = ${userId} and state = 'ringing' and endedAt is null`,
    );
    for (const call of ringing) emit({ userIds: [userId] }, { type: 'call', action: 'ring', ...call });
  },
  exports: {
    Calls: (reader) =>
      sql`select conversationId as conversation, ${memberName(sql`startedById`)} as startedBy, startedAt, answeredAt, endedAt,
            (select group_concat(${memberName(sql`membershipId`)}, ', ') from callMembers where callId = calls.id) as people
          from calls join conversations on conversations.id = conversationId
          where ${readableConversations(reader)} order by startedAt`,
  },
  notExported: ['callDevices', 'callAssistants'],
  atEnd: {
    organization: ({ organizationId }) => {
      const calls = all<CallRow>(
        sql`select * from calls where organizationId = ${organizationId} and endedAt is null`,
      );
      for (const { id } of calls) endCall(id, 'hung_up');
    },
    membership: ({ membershipId }) => {
      const calls = all<CallRow>(
        sql`select calls.* from calls join callMembers on callId = calls.id
            where membershipId = ${membershipId} and endedAt is null`,
      );
      for (const call of calls) {
        const person = personIn(call.id, membershipId);
        if (person?.state === 'ringing') stopRinging(call, person, false);
        else leaveCall(call, membershipId, false);
      }
      whenWritten(look);
    },
  },
  routes: [...callRoutes, ...deviceRoutes, ...assistantRoutes],
};
