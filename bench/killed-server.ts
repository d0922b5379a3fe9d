/**
 * Kills the server 20 times while people write, schedule, answer customers and send files, then counts: all of it has to
 * be there once and in order, and every customer has each answer once.
 *
 * The people do what pages do: whatever gets no answer they send again under its key, some of it in other words.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { ChatMessage, MessagePage, ScheduledMessage } from '#shared/records/chat.ts';
import type { FileArrival } from '#shared/records/files.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { UPLOAD_PIECE_BYTES } from '#shared/vocabulary/files.ts';
import { startServer } from '../tests/support/server.ts';

const KILLS = 20;
const SHORTEST_LIFE_MS = 1000;
const LONGEST_LIFE_MS = 4000;
const TICKETS = 30;
/** Each of them writes, schedules, answers and sends files one after the other, beside the others. */
const AT_ONCE = 4;
/**
 * One request may take this long before it is given up and counted as unanswered.
 */
const PATIENCE_MS = 10_000;
/**
 * The wait for held answers, deliveries and scheduled messages ends after this time, so a server
 * that loses one cannot keep the count from starting.
 */
const LONGEST_WAIT_MS = 60_000;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
settings.data = data;
// Made once and handed to every start, so that each new server finds the same key as the one
// before it, beside the same data. The helpers that run in this process use it too.
settings.secretKey = randomUUID();
const start = () => startServer(data, { VARNO_SECRET_KEY: settings.secretKey });
const smtp = await openSmtpServer();
// So that the end of the server finds e-mails on their way.
smtp.beforeTaking(() => pause(Math.random() * 500));

/**
 * Replaced after each kill. `attempt` reads the address anew for every request, so whatever is
 * sent again goes to the server that lives now.
 */
let server = await start();
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const ann = makePerson(organizationId, 'Ann');
const channel = makeConversation([ann], { name: 'everything' });
const mailboxId = makeMailbox(organizationId);
smtp.connect(mailboxId);
const tickets = Array.from({ length: TICKETS }, () => makeTicket(organizationId, { mailboxId }));
// From here on this process sees the data only through the server, as a page does.
closeDatabase();

/**
 * Only a flag between two pieces of work. No request gets its signal, so what has begun is still
 * carried to its end.
 */
const end = new AbortController();
let lostAnswers = 0;
/**
 * Collected instead of thrown: one fault does not hide the others, and together they decide the
 * exit code.
 */
const faults: string[] = [];
const chance = (share: number) => Math.random() < share;

type Answer<Body> = { status: number; body: Body };
type Sending = {
  method: string;
  path: string;
  body?: object;
  bytes?: Buffer;
  headers?: Record<string, string>;
};

/** Nothing where no answer came. */
async function attempt<Body>(sending: Sending, by: TestPerson = ann): Promise<Answer<Body> | undefined> {
  const { method, path, body, bytes, headers } = sending;
  try {
    const answer = await fetch(`${server.address}/api/v1${path}`, {
      method,
      headers: { authorization: `Bearer ${by.token}`, 'x-ketto-request': '1', ...headers },
      body: bytes ? new Uint8Array(bytes) : body ? JSON.stringify(body) : null,
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    // Inside the `try` as well, because the server can die between the headers and the end of the
    // body. Half an answer counts as none.
    const text = await answer.text();
    // A refusal such as 409 or 422 is an answer too, and the caller decides what it means. From
    // 500 on it is noted as a fault and then treated like a lost answer, so it is sent again.
    if (answer.status < 500)
      return { status: answer.status, body: (text ? JSON.parse(text) : undefined) as Body };
    faults.push(`${method} ${path} answered ${answer.status}: ${text}`);
  } catch {
    lostAnswers += 1;
  }
  // Without this rest, the loops that send again would spin while no server is listening.
  await pause(250);
  return undefined;
}

/**
 * Sends the very same object until an answer comes, with no limit. A key in its body is therefore
 * the same each time, which lets the server recognise a repetition. The caller has to look at the
 * status, since a refusal ends the loop too.
 */
async function insist<Body>(sending: Sending): Promise<Answer<Body>> {
  for (;;) {
    const answer = await attempt<Body>(sending);
    if (answer) return answer;
  }
}

/**
 * The key is made once for each call, outside the repetition in `insist`. What is in `more` comes
 * last and would replace a field of the same name.
 */
const say = (text: string, more: object = {}) =>
  insist<ChatMessage>({
    method: 'POST',
    path: `/chat/conversations/${channel}/messages`,
    body: { text, clientKey: randomUUID(), ...more },
  });

/**
 * The last number of each writer. A writer waits for the answer to one message before the next, so
 * its numbers have to stand in the channel in rising order, whatever the other writers do in
 * between.
 */
const written = Array.from({ length: AT_ONCE }, () => 0);
async function write(writer: number): Promise<void> {
  const number = (written[writer] ?? 0) + 1;
  const { status } = await say(`Writer ${writer}: ${number}`);
  if (status !== 200) faults.push(`A message was refused with ${status}.`);
  // Also after a refusal, so the count at the end misses that number as well.
  written[writer] = number;
}

let scheduled = 0;
async function schedule(): Promise<void> {
  // Raised before the first `await`, so that no two of the loops running side by side get the same
  // number.
  scheduled += 1;
  const text = `Scheduled ${scheduled}`;
  const draftKey = randomUUID();
  const path = `/chat/conversations/${channel}/scheduled`;
  // Begins with 422 only to enter the loop. No answer counts as 422 too: the same text and
  // `draftKey` go out again with a new time. Any other status ends it.
  for (let status = 422; status === 422; ) {
    const sendAt = new Date(Date.now() + 1000 + Math.random() * 3000).toISOString();
    // A time that has passed meanwhile is chosen anew.
    const answer = await attempt<ScheduledMessage>({
      method: 'POST',
      path,
      body: { text, sendAt, draftKey },
    });
    // Some lose their patience and send it now.
    if (!answer && chance(0.5)) {
      // The lost request may have been carried out, so the message takes the same `draftKey` with
      // it. The count at the end expects the text once, not once from each way.
      await say(text, { draftKey });
      return;
    }
    status = answer?.status ?? 422;
  }
}

/** How often the customer has to get each answer. */
const answers: number[] = [];
async function answerCustomer(): Promise<void> {
  // `push` returns the new length, so the first answer gets number 0. The number picks the ticket
  // in turn: with 30 tickets, answer 31 goes to the second one, as answer 1 did.
  const number = answers.push(1) - 1;
  const path = `/tickets/${tickets[number % TICKETS]}`;
  const insteadOf: string[] = [];
  let clientKey: string = randomUUID();
  let text = `Answer ${number}.`;
  for (;;) {
    const body = { kind: 'reply', text, then: 'waiting', clientKey, insteadOf };
    const answer = await attempt<Ticket>({ method: 'POST', path: `${path}/messages`, body });
    if (!answer && chance(0.5)) {
      // Half of the lost answers are sent again unchanged under their key. The others get a new
      // key and longer words, and name every earlier key, since any of those attempts may have
      // reached the server. "Answer 7. Or so." still begins with its number, by which the e-mails
      // are counted.
      insteadOf.push(clientKey);
      clientKey = randomUUID();
      text += ' Or so.';
    }
    if (!answer) continue;
    // Told that the earlier words have left, they leave it at that.
    if (answer.status === 409) return;
    if (answer.status !== 200) {
      faults.push(`An answer was refused: ${JSON.stringify(answer.body)}`);
      return;
    }
    // Found by its words, which carry the number of the answer. Where there is no hold, nothing
    // can be taken back, and the customer has to get the answer once.
    const hold = answer.body.holds.find((one) => one.text === text);
    if (!hold || chance(0.8)) return;
    const undone = await insist({ method: 'POST', path: `${path}/holds/${hold.id}/undo` });
    // Only a confirmed undo lowers the number expected from 1 to 0. After any other status the
    // e-mail still has to arrive.
    if (undone.status === 200) answers[number] = 0;
    return;
  }
}

const hashOf = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');
const sent: { id: string; sha256: string }[] = [];
async function sendFile(): Promise<void> {
  // Two whole pieces and a rest of 1000 bytes, so three pieces with the numbers 0, 1 and 2. The
  // last one tests a piece that is not full.
  const content = randomBytes(UPLOAD_PIECE_BYTES * 2 + 1000);
  const put = (number: number, method: string, path: string) => {
    // `subarray` stops at the end of the content, so piece 2 has just the 1000 bytes that are
    // left.
    const bytes = content.subarray(number * UPLOAD_PIECE_BYTES, (number + 1) * UPLOAD_PIECE_BYTES);
    const headers = {
      'x-file-name': 'film.mov',
      'x-file-size': String(content.length),
      'x-piece-sha256': hashOf(bytes),
    };
    return { method, path, bytes, headers };
  };
  const { body: first } = await insist<FileArrival>(put(0, 'POST', '/file-arrivals'));
  const { id } = first.file;
  const path = `/file-arrivals/${id}`;
  // The message goes out when only the first piece has been sent, so a kill can also hit a message
  // whose file is still on its way.
  await say(`File ${sent.length}`, { fileIds: [id] });
  sent.push({ id, sha256: hashOf(content) });
  // The server's own count decides what comes next, not the answer to the piece. If piece 1 is
  // lost, `pieces` stays 1 and the piece is sent again; if only its answer is lost, the count is
  // already 2 and the loop goes on from there. At 3 the product exceeds the length and it ends.
  for (let { pieces } = first; pieces * UPLOAD_PIECE_BYTES < content.length; ) {
    await attempt(put(pieces, 'PUT', `${path}/pieces/${pieces}`));
    ({ pieces } = (await insist<FileArrival>({ method: 'GET', path })).body);
  }
  await insist({ method: 'POST', path: `${path}/finish` });
}

async function goOn(work: () => Promise<void>): Promise<void> {
  // Looked at only between two pieces of work, so none is broken off halfway and the counters
  // match what was really sent.
  while (!end.signal.aborted) {
    await work();
    await pause(Math.random() * 100);
  }
}
/**
 * Four loops of each of the four kinds, 16 in all. They run from here on, during all the kills,
 * and are awaited only after the last one.
 */
const working = Array.from({ length: AT_ONCE }, (_, number) => [
  goOn(() => write(number)),
  goOn(schedule),
  goOn(answerCustomer),
  goOn(sendFile),
]).flat();

for (let kill = 0; kill < KILLS; kill += 1) {
  // Each server lives for between 1 and 4 seconds, so that the kills fall on different moments of
  // the work.
  await pause(SHORTEST_LIFE_MS + Math.random() * (LONGEST_LIFE_MS - SHORTEST_LIFE_MS));
  await server.kill();
  server = await start();
}
end.abort();
// The last server stays alive, so whatever is still repeated gets its answer. Only then do the
// counters stand still and can be compared.
await Promise.all(working);

const read = async <Body>(path: string) => (await insist<Body>({ method: 'GET', path })).body;

/** What waits has its time, and the mail server too. */
async function settledTickets(): Promise<Ticket[]> {
  for (const latest = Date.now() + LONGEST_WAIT_MS; ; ) {
    const all = await Promise.all(tickets.map((id) => read<Ticket>(`/tickets/${id}`)));
    // A ticket is settled when nothing is held back and each message that did not come in from the
    // customer has a delivery, be it a failed one. When the time is up, the tickets are returned
    // as they are.
    const isSettled = all.every(
      ({ holds, messages }) =>
        holds.length === 0 && messages.every(({ kind, delivery }) => kind === 'in' || delivery),
    );
    const { data: waiting } = await read<{ data: ScheduledMessage[] }>('/chat/scheduled');
    if ((isSettled && waiting.length === 0) || Date.now() > latest) return all;
    await pause(500);
  }
}
const settled = await settledTickets();

/**
 * Gives `NaN` for a text that is no answer. Such e-mails form a group of their own that no answer
 * is compared with.
 */
const numberOf = (text = '') => Number(/^Answer (\d+)\./.exec(text)?.[1]);
/**
 * Grouped anew at each call, because more e-mails may have arrived since the last one.
 */
const arrived = () => Map.groupBy(smtp.mails, ({ text }) => numberOf(text));
let uncertain = 0;
for (const { id: ticketId, messages } of settled) {
  for (const { id, text, delivery, deliveryError } of messages) {
    if (delivery !== 'failed') continue;
    // An interrupted sending is what a kill is expected to leave behind. Any other reason is a
    // fault.
    if (deliveryError !== 'interrupted') faults.push(`An answer was not sent: ${deliveryError}`);
    uncertain += 1;
    // The page says that it may have arrived. Somebody asks the customer first.
    if (arrived().has(numberOf(text))) continue;
    await insist({ method: 'POST', path: `/tickets/${ticketId}/messages/${id}/resend` });
  }
}
const mails = arrived();
// An answer without a group arrived 0 times, which is right only if it was undone.
answers.forEach((expected, number) => {
  const count = mails.get(number)?.length ?? 0;
  if (count !== expected) faults.push(`Answer ${number} arrived ${count} times instead of ${expected}.`);
});

const messages: ChatMessage[] = [];
// Reads backwards from the newest page. Each older page is put in front, so `messages[0]` is the
// oldest one so far and its `seq` bounds the next request.
for (let before = ''; ; before = `&before=${messages[0]?.seq}`) {
  const page = await read<MessagePage>(`/chat/conversations/${channel}/messages?limit=100${before}`);
  messages.unshift(...page.messages);
  if (!page.hasMore) break;
}
const numbersAfter = (beginning: string) =>
  messages.flatMap(({ text }) => (text.startsWith(beginning) ? Number(text.slice(beginning.length)) : []));
/**
 * For a count of 3 this is "1,2,3". Comparing the joined numbers finds a lost one ("1,3"), a
 * doubled one ("1,2,2") and a wrong order ("1,3,2") at once.
 */
const upTo = (count: number, first = 1) => Array.from({ length: count }, (_, place) => place + first).join();
written.forEach((count, writer) => {
  if (numbersAfter(`Writer ${writer}: `).join() === upTo(count)) return;
  faults.push(`Of the messages of writer ${writer}, some are lost, doubled or out of order.`);
});
// Sorted first, because their times are random and their order says nothing. The sorting is by
// value; as text, 10 would come before 2.
if (
  numbersAfter('Scheduled ')
    .toSorted((a, b) => a - b)
    .join() !== upTo(scheduled)
) {
  faults.push('Some scheduled messages are lost or doubled.');
}
const withFiles = messages.filter(({ files }) => files.length > 0);
if (withFiles.length !== sent.length)
  faults.push(`${withFiles.length} of ${sent.length} messages have their file.`);
for (const { id, sha256 } of sent) {
  const answer = await fetch(`${server.address}/api/v1/files/${id}`, {
    headers: { authorization: `Bearer ${ann.token}` },
  });
  const content = Buffer.from(await answer.arrayBuffer());
  // The pieces had their own hashes; this one is of the whole file, so it also finds pieces that
  // are missing or in the wrong place.
  if (hashOf(content) !== sha256) faults.push(`A file of ${content.length} bytes is not what was sent.`);
}

const undone = answers.filter((expected) => expected === 0).length;
console.log(`The server was killed ${KILLS} times; ${lostAnswers} requests got no answer.`);
console.log(`Chat: ${written.reduce((sum, count) => sum + count, 0)} messages, ${scheduled} scheduled ones.`);
console.log(
  `Customers: ${answers.length} answers, ${undone} of them undone; ${uncertain} were on their way at the end.`,
);
console.log(`Files: ${sent.length} of 8 MiB.`);
console.log(faults.length === 0 ? 'Nothing is lost, doubled or out of order.' : `${faults.length} faults:`);
for (const fault of faults) console.log(`- ${fault}`);

await server.stop();
await smtp.close();
rmSync(data, { recursive: true, force: true });
// A fault makes the process fail, so a script that starts it notices.
process.exit(faults.length === 0 ? 0 : 1);
