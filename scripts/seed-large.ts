/**
 * Fills the data folder with a busy company's tickets, to see how the app does with many:
 *
 *     npm run seed -- --tickets 20000 --messages 200000
 *
 * They are Marlow & Finch's, beside what the demo data has, and the same with every run.
 */
import { parseArgs } from 'node:util';
import { all, closeDatabase, sql, write } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, minutesAgo } from '#server/core/demo.ts';
import { settings } from '#server/core/settings.ts';
import { addMessage } from '#server/domains/tickets/messages/messages.ts';
import { openTicket } from '#server/domains/tickets/ticket/open-ticket.ts';
import { openData } from '#server/open-data.ts';
import { linesToHtml } from '#shared/vocabulary/signatures.ts';
import { PRIORITIES } from '#shared/vocabulary/tickets.ts';

const { values } = parseArgs({
  options: {
    tickets: { type: 'string', default: '20000' },
    messages: { type: 'string', default: '200000' },
  },
});
const tickets = Number(values.tickets);
/**
 * An average, 10 with the defaults; `writeTicket` spreads the real numbers around it.
 */
const messagesEach = Number(values.messages) / tickets;

const TWO_YEARS_MINUTES = 2 * 365 * 24 * 60;
const FIRST_NAMES =
  'Helen David Rosa Martin Amira Peter Hannah Yuki Omar Clara Felix Ines Tom Mila Noor'.split(' ');
const LAST_NAMES = 'Ashworth Okafor Grey Haddad Lang Voss Tanaka Rahman Weiss Moreau Silva Novak Berg'.split(
  ' ',
);
const THINGS =
  'boiler radiator tap pump valve shower tank pipe thermostat meter towel rail floor heating'.split(' ');
const TROUBLES = [
  'drips',
  'stays cold',
  'makes a noise',
  'shows F28',
  'smells odd',
  'needs its yearly service',
];
const SENTENCES = [
  'Good morning, I hope you are well.',
  'It began last night, and this morning it was worse.',
  'We are home until noon, after that the neighbours have a key.',
  'Could somebody have a look this week?',
  'The last visit was in March, and everything worked since then.',
  'I attach nothing, the light was too bad for a picture.',
  'Please tell me beforehand what it will cost.',
  'The dog is friendly, but she steals gloves.',
  'Thank you for the quick answer.',
];

/** The same numbers with every run, from 0 up to 1. */
let state = 7;
/**
 * Multiplies and takes the remainder by a prime, so `state` never becomes 0, and the products stay
 * small enough to be exact. Each call moves `state` on: one more or one fewer anywhere changes all
 * that is chosen after it.
 */
function chance(): number {
  state = (state * 48_271) % 2_147_483_647;
  return state / 2_147_483_647;
}
/**
 * `chance` stays below 1, so the index stays within the list, and only an empty list throws, such
 * as when the organization has no mailboxes.
 */
function oneOf<Item>(items: readonly Item[]): Item {
  const item = items[Math.floor(chance() * items.length)];
  if (item === undefined) throw new Error('There is nothing to choose from.');
  return item;
}

settings.demo = true;
await openData();
const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
const team = ['Nora', 'Priya', 'Tomas', 'Ben', 'Jonas', 'Ella'].map(idOf);
const mailboxes = all<{ id: string; address: string }>(
  sql`select id, address from mailboxes where organizationId = ${organizationId}`,
);
const categories = all<{ id: string }>(
  sql`select id from categories where organizationId = ${organizationId}`,
);

/**
 * Writes one ticket with its messages. The caller provides the transaction.
 */
function writeTicket(openedMinutesAgo: number): void {
  const name = `${oneOf(FIRST_NAMES)} ${oneOf(LAST_NAMES)}`;
  const email = `${name.toLowerCase().replace(' ', '.')}${Math.floor(chance() * 9000)}@mail.example`;
  const mailbox = oneOf(mailboxes);
  // About one in five has nobody assigned; our answers there have no author either.
  const assigneeId = chance() < 0.8 ? oneOf(team) : null;
  // Older than a twelfth of two years, 87,600 minutes or about 61 days.
  const isOld = openedMinutesAgo > TWO_YEARS_MINUTES / 12;
  // Nearly all old tickets are done. Among the others `needs_reply` stands twice in the list, so
  // it comes up half of the time.
  const ticketId = openTicket(
    {
      organizationId,
      subject: `The ${oneOf(THINGS)} ${oneOf(TROUBLES)}`,
      status: isOld && chance() < 0.99 ? 'done' : oneOf(['done', 'waiting', 'needs_reply', 'needs_reply']),
      automatic: chance() < 0.05,
      priority: chance() < 0.85 ? 'normal' : oneOf(PRIORITIES),
      mailboxId: mailbox.id,
      categoryId: oneOf(categories).id,
      customerName: name,
      customerEmail: email,
      assigneeId,
    },
    { from: 'email' },
    {},
    minutesAgo(openedMinutesAgo),
  );
  // From 1 up to twice the average less one: for an average of 10, between 1 and 19. There is
  // always a first message.
  const messages = 1 + Math.round(chance() * 2 * (messagesEach - 1));
  // Customer and team take turns, and the customer begins.
  for (let number = 0; number < messages; number += 1) {
    const isTheirs = number % 2 === 0;
    // Two to seven sentences, which may repeat.
    const text = Array.from({ length: 2 + Math.floor(chance() * 6) }, () => oneOf(SENTENCES)).join('\n');
    // The first message comes as the ticket opens, the others within the following twentieth of
    // its age: of 10 messages in a ticket opened 1000 minutes ago, the last is 955 minutes old. So
    // they stay in order and none lies in the future.
    addMessage(ticketId, {
      kind: isTheirs ? 'in' : 'out',
      via: 'email',
      at: minutesAgo(openedMinutesAgo * (1 - number / messages / 20)),
      text,
      html: `<p>${linesToHtml(text)}</p>`,
      to: [isTheirs ? mailbox.address : email],
      ...(isTheirs ? { from: { name, email } } : { authorId: assigneeId, delivery: 'sent' }),
    });
  }
}

/** So many tickets are one transaction. */
const STEP = 500;
const start = performance.now();
// The last step may be shorter: 1200 tickets are written as 500, 500 and 200.
for (let done = 0; done < tickets; done += STEP) {
  write(() => {
    for (let number = done; number < Math.min(done + STEP, tickets); number += 1) {
      // Goes from two years ago towards now in even steps, oldest first; with 20,000 tickets they
      // lie about 53 minutes apart.
      writeTicket(TWO_YEARS_MINUTES * (1 - number / tickets));
    }
  });
}
closeDatabase();
console.log(`${tickets} tickets in ${Math.round((performance.now() - start) / 1000)} s`);
