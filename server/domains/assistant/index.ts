/**
 * Sibbo answers people in words and cards. What a card shows happens when its person presses it, and nothing happens otherwise.
 *
 * answering.ts    a question's way: what the AI engine gets to know (agent-record.ts), its look-ups (rounds.ts), its answer
 * agent-task.ts   what the engine is asked
 * looking-up.ts   how look-ups find their area (`sibboLookups` of a `Domain`)
 * actions/        the cards (`sibboActions` of a `Domain`): doors.ts draws them, pressing.ts carries them out and takes them back
 * chats.ts        questions and answers, for as long as they are kept
 * memories.ts     what Sibbo keeps in mind about its person; memory-routes.ts: the page on which they change it
 * day.ts          "Your day"; sprint.ts and sorting.ts: tickets one after the other, and new ones given out
 * week.ts         what Sibbo did for somebody in a week, in minutes and money
 * simple-chat.ts  a talk without cards, for small models
 */
import { run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import { ownDayQuery } from '#shared/rules/own-day.ts';
import {
  actionListQuery,
  receiptQuery,
  sibboChatQuery,
  sibboChatRule,
  sibboPrefsRule,
  simpleChatRule,
} from '#shared/rules/sibbo.ts';
import { actionEditRule, confirmActionsRule } from '#shared/rules/sibbo-actions.ts';
import { dismissAction, editAction } from './actions/changing.ts';
import { confirmAction, confirmActions, undoAction } from './actions/pressing.ts';
import { actionFor, latestActions, ownAction } from './actions/stored.ts';
import { askSibbo } from './answering.ts';
import { beginForgetting, chatFor, chatsOf, clearChats, ownChat } from './chats.ts';
import { dayFor, myDay } from './day.ts';
import { savingMemory, sortingMemory } from './memories.ts';
import { memoryRoutes } from './memory-routes.ts';
import { simpleChat } from './simple-chat.ts';
import { sprintFor } from './sprint.ts';
import { statusFor } from './status.ts';
import { assistantTables } from './tables.ts';
import { prefsFor, receiptFor, setHourlyRate } from './week.ts';

const can = 'everyone';
const onAction = { can, sees: { action: ownAction } } as const;

export const domain: Domain = {
  name: 'assistant',
  after: ['qimo', 'tickets', 'chat'],
  tables: assistantTables,
  notExported: ['sibboChats', 'sibboTurns', 'sibboActions', 'sibboMemories', 'sibboPrefs'],
  start: () => {
    beginForgetting();
    return () => {};
  },
  sibboLookups: { my_day: myDay },
  sibboActions: { 'memory.save': savingMemory, 'memory.sorted': sortingMemory },
  atEnd: {
    membership: ({ membershipId }) => {
      for (const table of [sql`sibboActions`, sql`sibboChats`, sql`sibboMemories`, sql`sibboPrefs`]) {
        run(sql`delete from ${table} where membershipId = ${membershipId}`);
      }
    },
  },
  routes: [
    route('GET', '/sibbo', {}, ({ member }) => statusFor(member)),
    route('GET', '/sibbo/agent/day', { query: ownDayQuery }, ({ member, query }) =>
      dayFor(member, zoneFor(member, query.tz)),
    ),
    route('GET', '/sibbo/agent/sprint', {}, ({ member }) => sprintFor(member)),
    route('GET', '/sibbo/agent/receipt', { query: receiptQuery }, ({ member, query }) =>
      receiptFor(member, query.week),
    ),
    route('GET', '/sibbo/agent/prefs', {}, ({ member }) => prefsFor(member)),
    route('PUT', '/sibbo/agent/prefs', { can, body: sibboPrefsRule }, ({ member, body }) =>
      write(() => setHourlyRate(member, body.hourlyRateMinor)),
    ),
    route('POST', '/sibbo/chat', { can, body: simpleChatRule }, ({ member, body }) =>
      simpleChat(member, body),
    ),
    route(
      'POST',
      '/sibbo/agent/chat',
      { can, body: sibboChatRule, query: sibboChatQuery },
      ({ member, body, query }) => askSibbo(member, query.chat, body),
    ),
    route('GET', '/sibbo/agent/chats', {}, ({ member }) => ({ data: chatsOf(member) })),
    route('DELETE', '/sibbo/agent/chats', { can }, ({ member }) => write(() => clearChats(member))),
    route('GET', '/sibbo/agent/chats/:chat', { sees: { chat: ownChat } }, ({ member, chat }) =>
      chatFor(member, chat.id),
    ),
    route('GET', '/sibbo/agent/actions', { query: actionListQuery }, ({ member, query }) => ({
      data: latestActions(member, query),
    })),
    // How it stands now: whether its e-mail has gone, for example.
    route('GET', '/sibbo/agent/actions/:action', { sees: { action: ownAction } }, ({ member, action }) =>
      actionFor(member, action.id),
    ),
    route(
      'PATCH',
      '/sibbo/agent/actions/:action',
      { ...onAction, body: actionEditRule },
      ({ member, action, body }) => editAction(member, action.id, body),
    ),
    route('POST', '/sibbo/agent/actions/:action/confirm', onAction, ({ member, action }) =>
      confirmAction(member, action.id),
    ),
    route('POST', '/sibbo/agent/actions/:action/undo', onAction, ({ member, action }) =>
      undoAction(member, action.id),
    ),
    route('POST', '/sibbo/agent/actions/:action/dismiss', onAction, ({ member, action }) =>
      dismissAction(member, action.id),
    ),
    route(
      'POST',
      '/sibbo/agent/actions/confirm',
      { can, body: confirmActionsRule },
      async ({ member, body }) => ({ data: await confirmActions(member, body.ids) }),
    ),
    ...memoryRoutes,
  ],
};
