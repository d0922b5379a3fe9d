/*
 * Checks what chat requests do with files that came by e-mail or stand in a CRM: finding them,
 * sending them again, opening them and filing them with a client. The tests set up their own
 * organization, and a chat answer gives either search hits or proposed actions. Nothing is sent or
 * filed by the chat request itself; a proposed action has to be confirmed with a second request,
 * which is why the helpers for chatting and pressing go together. The later steps of a test lean
 * on the files, cards and links its earlier steps left behind, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { all, run, sql, update, write } from '#server/core/database.ts';
import { outgoing } from '#server/core/outgoing.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { addTestMessage, makeTicket } from '#server/domains/tickets/public/testing.ts';
import { makeCrm, openBadLine } from '#server/outside/halvo-crm/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { OpenedFile, SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { mailFile } from '../testing.ts';

const server = openTestServer();
beforeAll(() => {
  settings.ai.url = '';
  outgoing.start?.();
});

async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  await allowQimo(ann);
  await ann.ask('PATCH', '/varno-settings', { replyHoldSeconds: 30 });
  const mailboxId = makeMailbox(organizationId);
  const ticketOf = (customerName: string) => {
    const customerEmail = `${customerName.split(' ')[0]?.toLowerCase()}@mail.example`;
    return makeTicket(organizationId, { mailboxId, customerName, customerEmail });
  };
  return { organizationId, ann, ticketOf };
}
type Ann = Awaited<ReturnType<typeof team>>['ann'];

/**
 * `more` is spread last and carries `about`, the file that the words refer to.
 */
const chat = async (ann: Ann, words: string, more = {}) =>
  (await ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', { ask: 'chat', words, ...more })).body;
/**
 * A missing action does not throw here: the request goes out with 'undefined' in its path, and the
 * expectation on the answer fails instead.
 */
const press = async (ann: Ann, action: { id: string } | undefined, what = 'confirm') =>
  (await ann.ask<SibboAction>('POST', `/sibbo/agent/actions/${action?.id}/${what}`)).body;
/**
 * Looks at the first card alone. Without a card, or with one of another tool, the hits are empty,
 * so a wrong answer shows up as a failed expectation and not as a type error.
 */
const hitsOf = ({ cards: [card] }: SibboAnswer) => (card?.tool === 'files.search' ? card.data.hits : []);

test('of two files with one name, the chosen one goes back to whoever it is about', async () => {
  const { ann, ticketOf } = await team();
  const [kim, sam] = [ticketOf('Kim Oak'), ticketOf('Sam Reed')];
  // Sam's file is mailed first and Kim's second, yet Kim is expected first among the hits. The
  // second hit is therefore Sam's, and choosing it shows that the id in `about` decides, as the
  // name fits both files.
  await mailFile(sam, 'guarantee.pdf');
  await mailFile(kim, 'guarantee.pdf');
  const found = hitsOf(await chat(ann, 'Where is the guarantee?'));
  expect(found.map(({ who }) => who)).toEqual(['Kim Oak', 'Sam Reed']);
  const [, chosen] = found;
  const about = { kind: 'file', place: 'email', id: chosen?.fileId };
  const { actions } = await chat(ann, 'Send guarantee.pdf again', { about });
  expect(actions).toMatchObject([
    {
      kind: 'file.send',
      card: { toName: 'Sam Reed', to: 'sam@mail.example', file: { name: 'guarantee.pdf' } },
    },
  ]);
  // The mail is still held at this point, so undoing finds it unsent: it is taken back and its
  // text stays as a draft.
  const sent = await press(ann, actions[0]);
  expect(sent).toMatchObject({ status: 'done', result: { email: 'waiting' } });
  expect(await press(ann, sent, 'undo')).toMatchObject({
    status: 'undone',
    result: { email: 'taken_back', keptAsDraft: true },
  });

  const reply = await chat(ann, 'Attach guarantee.pdf to my reply', { about });
  expect(reply.actions).toMatchObject([{ kind: 'file.reply', card: { to: 'sam@mail.example' } }]);
  expect(await press(ann, reply.actions[0])).toMatchObject({ status: 'done' });
  // Searches the whole ticket as text, so the check holds wherever in the ticket the attached file
  // is listed.
  const ticket = (await ann.ask<Ticket>('GET', `/tickets/${sam}`)).body;
  expect(JSON.stringify(ticket)).toContain(chosen?.fileId);

  // Kim sends the same one while Ann changes the words.
  const [card] = (await chat(ann, 'Send guarantee.pdf again', { about })).actions;
  // From here one file is carried by messages of two tickets. The card was proposed before that,
  // and changing its body must not work out the recipient anew: it stays with Sam.
  const message = addTestMessage(kim, {});
  write(() => carryFiles([chosen?.fileId ?? ''], { area: 'tickets', placeId: kim, id: message }));
  const changed = await ann.ask('PATCH', `/sibbo/agent/actions/${card?.id}`, { body: 'Once more.' });
  expect(changed.body).toMatchObject({ card: { to: 'sam@mail.example', body: 'Once more.' } });

  // Nobody has the file any more.
  write(() => run(sql`delete from files where id = ${chosen?.fileId}`));
  // The proposal outlives its file. It can still be read and stays 'proposed', with the file
  // marked as gone.
  const waiting = await ann.ask('GET', `/sibbo/agent/actions/${card?.id}`);
  expect(waiting.body).toMatchObject({ status: 'proposed', card: { file: { gone: true } } });
});

test('a file opens for whoever may read it, and a document of the CRM as a copy of their own', async () => {
  const { organizationId, ann, ticketOf } = await team();
  const fileId = await mailFile(ticketOf('Kim Oak'), 'plan.txt');
  // Zoe joins an organization of her own, so the file is answered with 404, as if it did not
  // exist.
  const stranger = server.join(server.organization(), 'Zoe');
  const open = (who: Ann, file: object) => who.ask<OpenedFile>('POST', '/sibbo/files/open', file);
  expect((await open(ann, { place: 'email', fileId })).body).toMatchObject({ file: { name: 'plan.txt' } });
  expect((await open(stranger, { place: 'email', fileId })).status).toBe(404);

  const crm = makeCrm();
  crm.employ(ann.userId, 'owner');
  await ann.ask('PUT', '/crm-link', crm.link());
  const clientId = crm.addClient('Kim Oak', 'kim@mail.example');
  // The ticket was made with a name and an address but without a client id, so there is nobody to
  // file the document with and no action is proposed.
  const { actions } = await chat(ann, 'Save plan.txt to the client in Halvo CRM', {
    about: { kind: 'file', place: 'email', id: fileId },
  });
  // Its ticket has no client.
  expect(actions).toEqual([]);
  const filed = await ann.ask<FileInfo>('POST', `/files/${fileId}/crm`, { clientId });
  expect(filed.status).toBe(200);
  // The file now exists in the mail and in the CRM under one name, so the hit has to be picked by
  // its place.
  const document = hitsOf(await chat(ann, 'Find the plan of Kim')).find(({ place }) => place === 'crm');
  expect(document).toMatchObject({ name: 'plan.txt', client: { name: 'Kim Oak' } });
  const opened = await open(ann, { place: 'crm', fileId: document?.fileId });
  expect(opened.body).toMatchObject({ file: { name: 'plan.txt', crm: {} } });
  // Opening the document a second time must lead to the same copy, not add another.
  expect((await open(ann, { place: 'crm', fileId: document?.fileId })).body.file.id).toBe(
    opened.body.file.id,
  );
  const about = { kind: 'file', place: 'crm', id: document?.fileId };
  const [again] = (await chat(ann, 'Send plan.txt again', { about })).actions;
  expect(again?.card).toMatchObject({ kind: 'file.send', to: 'kim@mail.example' });
  // Ben is in Ann's organization but was not employed in the CRM. Ann's copy is not found for him,
  // and opening the document itself is refused with 403.
  const ben = server.join(organizationId, 'Ben');
  expect((await ben.ask('GET', `/files/${opened.body.file.id}`)).status).toBe(404);
  expect((await open(ben, { place: 'crm', fileId: document?.fileId })).status).toBe(403);
});

test('a file is saved to the right one of two clients, and once, also when the answer was lost', async () => {
  const { organizationId, ann } = await team();
  const crm = makeCrm();
  crm.employ(ann.userId, 'owner');
  await ann.ask('PUT', '/crm-link', crm.link());
  crm.addClient('Kim Oak', 'kim@one.example');
  // Both clients have the same name, and the ticket belongs to the second. The card therefore has
  // to show the address as well, or nobody could tell which Kim Oak is meant.
  const kim = crm.addClient('Kim Oak', 'kim@two.example');
  const fileId = await mailFile(
    makeTicket(organizationId, { clientId: kim, clientName: 'Kim Oak' }),
    'a.txt',
  );
  const save = () =>
    chat(ann, 'Save a.txt to the client in Halvo CRM', {
      about: { kind: 'file', place: 'email', id: fileId },
    });
  const [card] = (await save()).actions;
  expect(card?.card).toMatchObject({
    file: { name: 'a.txt' },
    client: { name: 'Kim Oak (kim@two.example)' },
  });

  const line = await openBadLine();
  afterAll(line.close);
  // Pointing the stored link at the line puts it between the server and the CRM from here on. The
  // card was proposed before, over the direct link.
  write(() => update('crmLinks', { url: line.url }, sql`organizationId = ${organizationId}`));
  const documents = () =>
    all(sql`select 1 from standInCrm where clientId = ${kim} and kind = 'document'`).length;
  // The document arrives but its answer is lost, so the press reports a failure although one
  // document exists. Pressing the same card again has to end as done with the count still at 1.
  line.loseAnswers(true);
  expect(await press(ann, card)).toMatchObject({ error: { code: 'crm_unreachable' } });
  expect(documents()).toBe(1);
  line.loseAnswers(false);
  const done = await press(ann, card);
  expect(done).toMatchObject({ status: 'done', result: { crmUrl: expect.stringContaining(kim) } });
  expect(documents()).toBe(1);
  // Once filed, the same request proposes nothing and names 'filed' as the reason.
  expect(await save()).toMatchObject({ actions: [], missing: ['filed'] });
});
