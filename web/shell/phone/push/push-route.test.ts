/*
 * Checks which screen each kind of push leads to, and that a push without a usable id leads
 * nowhere.
 */
import { expect, test } from 'vitest';
import { pushDataIn, pushRoute } from './push-route.ts';

/**
 * Long enough for both id checks, the one for meetings being the stricter.
 */
const id = '11111111-1111-4111-8111-111111111111';

test.each([
  [{ kind: 'sign_in_approval', ticketId: id }, '/app/approve-sign-in'],
  [{ kind: 'sibbo_summary', meetingId: id }, `/app?sibbo-meeting=${id}`],
  [{ kind: 'drafts_ready' }, '/app/inbox?view=drafts'],
  [{ kind: 'mailbox_decided' }, '/app/mailboxes'],
  [{ checkinId: id }, '/app/ketto-ai?view=decide&open=checkin'],
  [{ kind: 'suggestion' }, '/app/ketto-ai?open=routing'],
  [{ kind: 'assigned', ticketId: id, conversationId: id }, `/app/tickets/${id}`],
  [{ conversationId: id, threadId: id, messageId: id }, `/app/chat/${id}?thread=${id}`],
  [{ conversationId: id, threadId: 'no id', messageId: id }, `/app/chat/${id}#msg-${id}`],
  [{ conversationId: id }, `/app/chat/${id}`],
  [{ ticketId: '../../evil' }, undefined],
])('%j leads to %s', (data, path) => {
  expect(pushRoute(data)).toBe(path);
  // The same data wrapped in a `varno` record must lead to the same place.
  expect(pushRoute(pushDataIn({ aps: {}, varno: data }))).toBe(path);
});
