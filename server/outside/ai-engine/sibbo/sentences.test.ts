/** What people say to Sibbo where there is no AI engine: each sentence is understood, or refused in plain words. */
import { globSync, readFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { jobs } from '#server/core/jobs.ts';
import { outgoing } from '#server/core/outgoing.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { SibboAnswer } from '#shared/records/sibbo.ts';
import { readServerTexts } from '../../../../scripts/words/server-texts.ts';

const server = openTestServer();
beforeAll(() => {
  jobs.start?.();
  outgoing.start?.();
  settings.ai.url = '';
});

/**
 * One organization for all tests here. The names overlap on purpose of the sentences: two
 * colleagues are called Tom, and Ben is also how the customer Benedict begins. The three tickets
 * are made in a fixed order, because sentences call them #1, #2 and #3.
 */
async function company() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  for (const name of ['Ben Ray', 'Ana María Silva', 'Tom Hill', 'Tom Ray', 'Zoë Free']) {
    server.join(organizationId, name);
  }
  // Both the switch and the consent are set before the first question is asked.
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  await ann.ask('PUT', '/ketto-ai/consent', { agree: true });
  const crm = makeCrm();
  crm.employ(ann.userId, 'owner');
  await ann.ask('PUT', '/crm-link', crm.link());
  const helen = crm.addClient('Helen Ashworth', 'helen@mail.example');
  crm.addInvoice(helen);
  // A second client, without a ticket, for the note that names two clients and so belongs to
  // neither.
  crm.addClient('Ines Silva', 'ines@mail.example');
  const mailboxId = makeMailbox(organizationId);
  // The address comes from the first name alone, so two customers with the same first name would
  // share one. `more` is spread last and can replace what stands before it.
  const ticket = (name: string, subject: string, text: string, more = {}) => {
    const email = `${name.split(' ')[0]?.toLowerCase()}@mail.example`;
    const customer = { customerName: name, customerEmail: email };
    return makeTicket(
      organizationId,
      { mailboxId, subject, ...customer, ...more },
      { text, from: { name, email } },
    );
  };
  ticket('Helen Ashworth', 'No hot water', 'The boiler is cold.', {
    assigneeId: ann.membershipId,
  });
  // The text mentions Helen, who did not write it. Sentences about Helen’s tickets have to pick #1
  // and leave this one alone.
  const quote = ticket('David Okafor', 'Boiler quote', 'Helen Ashworth told me about you.');
  // "Newsletter" stands in the text and not in the subject. That is why "Mark the newsletter as
  // spam" is expected to show a search and to change nothing.
  ticket('Benedict Moss', 'Our contract', 'Your newsletter names another price.');
  return { ann, quote };
}
/**
 * Filled by the hook below, since `ask` and the tests need them after the company exists.
 */
let ann: Awaited<ReturnType<typeof company>>['ann'];
let quote: string;
beforeAll(async () => {
  ({ ann, quote } = await company());
});

/** Its cards, or else its words. */
function told({ answer, cards, actions }: SibboAnswer): string {
  // Follow-ups are compared only where the answer asks "Whom do you mean?", since there they are
  // the names to choose from. Elsewhere they would only lengthen what is expected.
  const names = answer.text.startsWith('Whom') ? answer.followUps : [];
  const what = actions.map(({ kind, card }) => {
    if (card.kind === 'ticket.update') {
      // Null and undefined differ here: null takes the ticket from whoever has it and reads
      // "nobody", while undefined falls through to the category and then to the other values. A
      // set of `{ status: 'done' }` ends as "done".
      const { assignee, category, ...set } = card.set;
      const change =
        assignee === null ? 'nobody' : (assignee?.name ?? category?.name ?? Object.values(set).join());
      return `${card.tickets.map(({ subject }) => subject).join(' + ')} → ${change}`;
    }
    // The last line alone, so the greeting above it need not be repeated in each expected text.
    if (card.kind === 'ticket.reply') return `to ${card.toName}: ${card.body.split('\n').at(-1)}`;
    if (card.kind === 'ticket.reminder') return `remind: ${card.ticket.subject}`;
    if (card.kind === 'crm.appointment') {
      const { title, start, minutes, client, reply } = card;
      // Characters 11 to 16 of an ISO time are its hours and minutes, so "…T15:00:00" gives
      // "15:00". A missing client or reply drops out in the filter below.
      const parts = [title, start.slice(11, 16), `${minutes} min`, client?.name, reply && 'reply'];
      return parts.filter(Boolean).join(', ');
    }
    if (card.kind === 'crm.task') return `task: ${card.title}`;
    if (card.kind === 'memory.save') return `remember: ${card.text}`;
    // The amount is in minor units: 3 hours at 80 are 240, shown as 24000.
    if (card.kind === 'crm.invoice') return `invoice: ${card.client.name}, ${card.totals?.subtotalMinor}`;
    return kind;
  });
  // Proposals come before looked-up cards, as in "Boiler service, 09:00, 30 min; calendar.free".
  // The words of an answer count only where neither is there, so a row of the table checks one or
  // the other.
  const shown = [...what, ...cards.map(({ tool }) => tool)];
  return shown.length > 0
    ? shown.join('; ')
    : [answer.text, ...answer.numbers.map((one) => one.answer), names.join(', ')].filter(Boolean).join(' ');
}

/**
 * Each line that an answer said in any test of this file. The last test reads it, so that test has
 * to stay last, and run alone it sees no more than its own questions.
 */
const said = new Set<string>();

/**
 * `question` is spread after `ask: 'chat'`, so a test can ask for something else, such as
 * "dictate". What is said gets noted here, which is why tests ask through this function and not
 * through `ann.ask`.
 */
async function ask(question: object): Promise<SibboAnswer> {
  const { status, body } = await ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', {
    ask: 'chat',
    ...question,
  });
  expect(status).toBe(200);
  const { text, ideas, followUps } = body.answer;
  const texts = [text, ...ideas.flatMap(({ title, detail }) => [title, detail]), ...followUps];
  // Kept line by line, because the patterns of the last test fit one line from its start to its
  // end.
  for (const line of texts.flatMap((one) => one.split('\n'))) if (line) said.add(line);
  return body;
}

const UNKNOWN =
  'I did not understand that: without an AI engine I know plain English sentences alone. Try one of these.';

// Each row is one sentence and what `told` makes of the answer. The rows share the same three
// tickets, and none of them presses a card: ticket #1 is "done" in several answers and is still
// found open by the next row.
test.each([
  ['Mark the contract tickets done', 'Our contract → done'],
  // Somebody mentions one.
  ['Mark the newsletter as spam', 'tickets.search'],
  [
    'Give the boiler tickets to Ben and the contract ticket to me',
    'Boiler quote → Ben Ray; Our contract → Ann Lee',
  ],
  ['Give Ben the boiler tickets', 'Boiler quote → Ben Ray'],
  ['Give the boiler tickets to Ben Ray', 'Boiler quote → Ben Ray'],
  ['Assign #3 to Ana Maria', 'Our contract → Ana María Silva'],
  ['Give Ana María Silva the contract ticket', 'Our contract → Ana María Silva'],
  ['Close Ana María Silva’s tickets', 'I found no open ticket like that.'],
  ['Give the boiler tickets to Tom', 'Whom do you mean? Tom Hill, Tom Ray'],
  ['Close all tickets with Tom', 'Whom do you mean? Tom Hill, Tom Ray'],
  // A customer who shares a first name with colleagues.
  ['Reply to Tom Okafor that we come', 'I found no open ticket like that.'],
  ['Close Helen’s ticket', 'No hot water → done'],
  ['Close everything from Helen Ashworth', 'No hot water → done'],
  ['Close everything except the last one', UNKNOWN],
  ['Mark #1 and #3 as done', 'No hot water + Our contract → done'],
  ['Put ticket 1 to urgent', 'No hot water → urgent'],
  [
    'Delete all my tickets',
    'I don’t delete tickets, and I don’t put them off. You can do both in the inbox.',
  ],
  ['Give this to Ben', 'Open the ticket, and ask me there.'],
  ['Reply to Helen Ashworth that we come tomorrow', 'to Helen Ashworth: We come tomorrow.'],
  ['Tell Helen we come tomorrow', 'to Helen Ashworth: We come tomorrow.'],
  // He is a colleague, and the customer is called Benedict.
  ['Tell Ben we come tomorrow', UNKNOWN],
  ['Remind me about Helen Ashworth tomorrow', 'remind: No hot water'],
  ['Remind me to call Helen tomorrow', 'task: Call Helen'],
  ['Add a task: buy milk tomorrow at 9', 'task: Buy milk tomorrow at 9'],
  ['Remember that I don’t work on Fridays', 'remember: I don’t work on Fridays'],
  ['Show me my tickets', 'tickets.search'],
  ['Who has waited longest?', 'Helen Ashworth has waited longest, since today.'],
  ['Which tickets are urgent?', 'I found no ticket like that.'],
  ['What is ticket #2 about?', 'David Okafor: “Helen Ashworth told me about you.”'],
  [
    'Book a visit with Helen Ashworth on Tuesday at 3 and tell her',
    'Visit, 15:00, 60 min, Helen Ashworth, reply',
  ],
  ['Book a visit with Clara Weiss tomorrow from 2 to 4', 'Visit with Clara Weiss, 14:00, 120 min'],
  ['Book a boiler service next week for half an hour', 'Boiler service, 09:00, 30 min; calendar.free'],
  ['Cancel my appointment tomorrow', 'I can’t change what is booked. Open it in its calendar.'],
  ['When are Ben and I free next week?', 'calendar.free'],
  ['When are Tom and I free next week?', 'Whom do you mean? Tom Hill, Tom Ray'],
  ['What do I have on Monday?', 'calendar.events'],
  ['Make a board with my tasks and my calendar', 'board.make'],
  ['Has Helen Ashworth paid?', 'email.new; crm.money'],
  // Nobody else is reminded.
  ['Remind Clara Weiss about her invoice', 'crm.money'],
  ['Write an invoice for Helen Ashworth for 3 hours at 80', 'invoice: Helen Ashworth, 24000'],
  ['Tell me about Helen Ashworth', 'crm.client'],
  ['Where is the contract?', 'tickets.search'],
  ['Is 12 x 40 470?', 'This is what it comes to. 480'],
  ['Thanks, Sibbo', 'You’re welcome.'],
  [
    'Write my handover: my open tickets, my promises, money owed and what is booked.',
    'tickets.search; crm.money',
  ],
  ['What’s the weather tomorrow?', UNKNOWN],
  ['Gib Ben Ray die Tickets zur Heizung', 'I found no open ticket like that.'],
  ['Gib #2 an Ben', 'Boiler quote → Ben Ray'],
  ['Antworte Helen Ashworth: wir kommen morgen', 'to Helen Ashworth: wir kommen morgen.'],
  ['Wie wird das Wetter?', UNKNOWN],
  ['Wo ist das Ticket mit dem boiler?', 'tickets.search'],
  ['شكرًا!', 'You’re welcome.'],
  ['كم يساوي ١٢ × ٤٠؟', 'This is what it comes to. 480'],
])('%s', async (words, expected) => {
  expect(told(await ask({ words }))).toBe(expected);
});

// Two people are unclear in one sentence, so it takes two questions. "Tom Ray" settles the first
// Tom and the same question comes back for the second; "hill", in small letters and without a
// first name, settles that one. The two names then go to the two tickets in the order of the
// sentence.
test('whoever is asked which one says the name alone', async () => {
  const words = 'Give the boiler tickets to Tom and the contract ticket to Tom';
  const { answer } = await ask({ words });
  const history = [
    { from: 'person', text: words },
    { from: 'sibbo', text: answer.text },
  ];
  const second = await ask({ words: 'Tom Ray', history });
  expect(told(second)).toBe('Whom do you mean? Tom Hill, Tom Ray');
  // Added after the second question was sent, so each request carries the talk up to, but not
  // including, its own words.
  history.push({ from: 'person', text: 'Tom Ray' }, { from: 'sibbo', text: second.answer.text });
  expect(told(await ask({ words: 'hill', history }))).toBe('Boiler quote → Tom Ray; Our contract → Tom Hill');
  // They have changed their mind.
  expect(told(await ask({ words: 'Thanks', history }))).toBe('You’re welcome.');
});

test('of a long answer, no word is missing', async () => {
  // 18 characters, 17 times 19 and a full stop make 342. That is above the 300 from which
  // ticket-changes.ts takes the answer from the sentence itself, and the many "and" must not split
  // it into several wishes.
  const words = `We come on Tuesday${' and bring the part'.repeat(17)}.`;
  expect(told(await ask({ words: `Reply to Helen Ashworth that ${words}` }))).toBe(
    `to Helen Ashworth: ${words}`,
  );
});

test('a button is understood in whatever language it is pressed, and letters are written in it', async () => {
  // The button sends its own words and the English ones along. The German sentence alone is not
  // what this row tests.
  const question = { words: 'Was wartet auf mich?', english: "What's waiting on me?" };
  expect(told(await ask(question))).toBe('tickets.search');
  // The language belongs to the person and outlasts the question, so it is set back to English
  // further down, before later tests ask.
  await ann.ask('PUT', '/me/language', { language: 'de' });
  const focus = { ticketId: quote, dictate: 'reply' };
  const letters = [
    await ask({ ask: 'reply', focus }),
    await ask({ ask: 'dictate', words: 'wir kommen am Montag', focus }),
    // Whoever says it in English wants it so.
    await ask({ words: 'Reply to #2 that we come on Monday' }),
  ];
  await ann.ask('PUT', '/me/language', { language: 'en' });
  // The first has no words of its own and gets a letter of thanks. The second is dictated in
  // German and stays so, with the full stop added. The third is a chat in English, and its letter
  // is English although the person’s language is German at that moment.
  expect(letters.map(({ actions: [letter] }) => letter?.card)).toMatchObject([
    { body: expect.stringMatching(/^Guten Tag David Okafor,\n\nvielen Dank /) as string },
    { body: 'Guten Tag David Okafor,\n\nwir kommen am Montag.' },
    { body: 'Hello David,\n\nWe come on Monday.' },
  ]);
});

// The note is compared whole, so naming the client must not change what was dictated. With two
// clients named, no card comes at all, instead of one for the first.
test('a dictated note is about the client whom it names, and about nobody where two may be meant', async () => {
  const dictate = async (words: string) =>
    (await ask({ ask: 'dictate', words, focus: { ticketId: null, dictate: 'crm_note' } })).actions;
  const words = 'Had a call with Helen Ashworth. She wants the quote by Friday.';
  expect(await dictate(words)).toMatchObject([{ card: { client: { name: 'Helen Ashworth' }, body: words } }]);
  expect(await dictate('Helen Ashworth and Ines Silva share the garden tap.')).toEqual([]);
});

test('whatever it says can be said in other languages', async () => {
  // These three kinds of question are not asked above, and their texts would otherwise be missing
  // from `said`.
  for (const question of [{ ask: 'ideas' }, { ask: 'day' }, { ask: 'numbers', words: '2 x 3 = 7' }]) {
    await ask(question);
  }
  // The path is relative, so the tests have to start in the folder that holds `server`.
  const texts = globSync('server/{domains/assistant,outside/ai-engine}/**/*.ts').flatMap((file) =>
    readServerTexts(file, readFileSync(file, 'utf8')),
  );
  const literally = (text: string) => text.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`);
  // Each text in the code becomes a pattern for a whole line. A gap such as "{name}" turns into
  // `.+`, and all else is taken literally, so "Hello {name}!" fits "Hello Ann!" and a question
  // mark stays a question mark.
  const patterns = texts.map(
    (text) =>
      new RegExp(
        `^${text
          .split(/\{\w+\}/)
          .map(literally)
          .join('.+')}$`,
      ),
  );
  // What customers wrote, and names.
  const others = /“.*”$|^(?:Tom|Helen|No hot)/;
  // Lines are compared, not counted, so a failure shows the very sentences that no text in the
  // code accounts for.
  expect([...said].filter((line) => !others.test(line) && !patterns.some((one) => one.test(line)))).toEqual(
    [],
  );
});
