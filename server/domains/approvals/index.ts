/**
 * Requests that colleagues answer in team chat: leave, purchases, yes or no.
 *
 * types.ts     what can be asked for
 * asking.ts    a request becomes a message
 * requests.ts  a request as it is stored and read, and what each person may do with it
 * answers.ts   what approvers answer and requesters make of it
 * record.ts    the list of all requests, which outlive their messages
 */
import { sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { readableMessage } from '#server/domains/chat/public/access.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { approvalDecisionRule, approvalRequesterRule } from '#shared/rules/approvals.ts';
import { wordKey } from '#shared/words.ts';
import { actAsRequester, cancelDeleted, decide, endRequestsOf } from './answers.ts';
import { approvalCard } from './asking.ts';
import { writeDemoApprovals } from './demo.ts';
import { recordRoutes } from './record.ts';
import { asRequest, storedApproval } from './requests.ts';
import { approvalTables } from './tables.ts';
import { typeRoutes } from './types.ts';

/**
 * Shared by both routes below: the message in the path is resolved through readableMessage and
 * reaches the handler as message.
 */
const inChat = { can: 'chat.use', sees: { message: readableMessage } } as const;

/**
 * Chat comes first because the demo requests are posted into a channel that must already be there.
 * The routes here only act on existing requests; new ones come in through the message card when a
 * message is posted.
 */
export const domain: Domain = {
  name: 'approvals',
  after: ['chat'],
  tables: approvalTables,
  demo: writeDemoApprovals,
  messageCards: { approval: approvalCard },
  chatCommands: [
    {
      name: 'approval',
      description: wordKey('Ask colleagues to approve something'),
      usageHint: wordKey('what it is about'),
    },
  ],
  atEnd: {
    // The message id can be passed on as it is, since the request was stored under the same id.
    chatMessage: ({ messageId, deletedById }) => cancelDeleted(messageId, deletedById),
    membership: ({ membershipId }) => endRequestsOf(membershipId),
  },
  exports: {
    // Each export is limited to one organization and shows names in place of membership ids.
    // Sorting by createdAt is unambiguous, because addApproval gives no two requests of an
    // organization the same moment. Answers follow place, the order in which approvers were
    // chosen, and the history follows rowKey.
    Approvals: ({ organizationId }) =>
      sql`select id, createdAt, title, typeName as type, ${memberName(sql`requesterId`)} as requester, state, decidedAt, fields
          from approvals where organizationId = ${organizationId} order by createdAt`,
    'Approval answers': ({ organizationId }) =>
      sql`select approvalId as approval, ${memberName(sql`membershipId`)} as person, answer, reason, answeredAt
          from approvers where organizationId = ${organizationId} order by approvalId, place`,
    'Approval history': ({ organizationId }) =>
      sql`select approvalId as approval, at, kind, ${memberName(sql`actorId`)} as person, reason
          from approvalEvents where organizationId = ${organizationId} order by rowKey`,
    'Approval types': ({ organizationId }) =>
      sql`select name, fields, rule, archivedAt from approvalTypes where organizationId = ${organizationId} order by rowKey`,
  },
  routes: [
    ...typeRoutes,
    ...recordRoutes,
    route(
      'POST',
      '/chat/messages/:message/approval/decide',
      { ...inChat, body: approvalDecisionRule },
      ({ member, message, body }) =>
        write(() => {
          // The answer and the reading back share one write, so the caller gets the request as it
          // stands after this very answer. The stored request is then turned into what this member
          // may see and do.
          decide(member, message.id, body);
          return { approval: asRequest(storedApproval(message.id), member) };
        }),
    ),
    route(
      'POST',
      '/chat/messages/:message/approval/requester',
      { ...inChat, body: approvalRequesterRule },
      ({ member, message, body }) =>
        write(() => {
          // Same pattern as for deciding: change first, then read again, so the reply does not
          // carry the earlier state.
          actAsRequester(member, message.id, body);
          return { approval: asRequest(storedApproval(message.id), member) };
        }),
    ),
  ],
};
