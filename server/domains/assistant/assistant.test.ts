import { afterAll, beforeEach, expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { SibboAnswer } from '#shared/records/sibbo.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);

beforeEach(() => {
  settings.ai.url = '';
  settings.ai.model = 'right';
  engine.heard.length = 0;
});

async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  await ann.ask('PUT', '/ketto-ai/consent', { agree: true });
  return {
    ann,
    ben: server.join(organizationId, 'Ben Ray'),
    organizationId,
    mailboxId: makeMailbox(organizationId),
  };
}

test('its own buttons are answered without an engine, from what is true', async () => {
  const { ann, organizationId, mailboxId } = await team();
  makeTicket(organizationId, { mailboxId, assigneeId: ann.membershipId });
  const { status, body } = await ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', {
    ask: 'chat',
    words: 'What’s waiting on me?',
  });
  expect([status, body]).toMatchObject([
    200,
    {
      answer: { text: '1 ticket needs a reply from you.', sample: false },
      cards: [{ tool: 'tickets.search' }],
    },
  ]);
});
