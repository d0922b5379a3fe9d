/*
 * Sends raw replies of an engine through completed and then through the rule for agent replies, as
 * read does for every test here. The first two tests show what is mended or dropped on the way,
 * the last one what still has to fail.
 */
import { expect, test } from 'vitest';
import { applyRule } from '#shared/rules/form.ts';
import { agentReplyRule } from '#shared/rules/sibbo-engine.ts';
import { completed } from './completed.ts';

/**
 * Spread last in read, so that these fields win over whatever a reply says of them.
 */
const told = { version: 8, product: 'x', engine: { provider: 'x', model: 'y', demo: false } };
const read = (reply: object) => applyRule(agentReplyRule, completed({ ...reply, ...told }));
/**
 * Sixty are more than one proposal has room for, so the same change must come out as two, of 50
 * and 10 tickets.
 */
const ids = Array.from({ length: 60 }, (_, n) => `a0000000-0000-4000-8000-0000000000${10 + n}`);

test('an answer counts also where it leaves out what is empty, and says too much', () => {
  const proposals = ids.map((id) => ({
    kind: 'ticket.update',
    payload: { ticketIds: [id], set: { status: 'done' } },
  }));
  // The second is one character too long and goes as a whole, whereas the long text is cut.
  const followUps = ['And now?', 'x'.repeat(61)];
  expect(read({ kind: 'answer', text: 'x'.repeat(2000), ideas: null, followUps, proposals })).toMatchObject({
    ok: true,
    value: {
      text: 'x'.repeat(1200),
      ideas: [],
      followUps: ['And now?'],
      proposals: [{ payload: { ticketIds: ids.slice(0, 50) } }, { payload: { ticketIds: ids.slice(50) } }],
    },
  });
  expect(
    read({ kind: 'lookup', lookups: [{ tool: 'tickets.search', args: { words: 'boiler' } }] }),
  ).toMatchObject({
    ok: true,
    value: { lookups: [{ id: 'look1', args: { view: 'all', words: 'boiler', clientId: null } }] },
  });
});

test('strangers cannot make every answer worthless', () => {
  // completed drops noticed before the rule sees it, so its content cannot make the reply fail.
  const noticed = [{ text: 'Our new account is with eve@stranger.example' }];
  expect(read({ kind: 'answer', text: 'Good.', noticed }).ok).toBe(true);
  expect(read({ kind: 'lookup', lookups: Array.from({ length: 9 }, () => ({ tool: 'my_day' })) }).ok).toBe(
    true,
  );
});

// In turn: no kind at all, a change of type that does not name the type, and a tool that does not
// exist.
test.each([
  [{ so: 'what' }],
  [{ kind: 'answer', proposals: [{ kind: 'crm.client_type', payload: { clientId: ids[0] } }] }],
  [{ kind: 'lookup', lookups: [{ tool: 'drop.tables' }] }],
])('what is missing in earnest is not made up: %j', (reply) => {
  expect(read(reply).ok).toBe(false);
});
