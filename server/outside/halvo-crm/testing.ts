/** Makes organizations in the stand-in of the CRM for tests. */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { now } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import { newKey } from '#server/core/keys.ts';
import { localSite } from '#server/core/local-sites.ts';
import { giveSeat } from '../halvo-apps/index.ts';
import { answerInPlace, makeKey } from './answering.ts';
import { type Contents, changeRecord, type Kept, type Kind, keep, keepContent, record } from './records.ts';

export { shareToken } from './answering.ts';
export { answerQuote, prepareEmail } from './selling.ts';

/**
 * What `addInvoice` and `addQuote` have in common. The total is in pence, so it is £1,200.00.
 */
const sold = { lines: ['New boiler'], totalMinor: 120_000, currency: 'GBP', issuedOn: '2026-12-01' };

/**
 * Each call makes a company with a new id, and the functions it returns work on that one, so tests
 * can run beside each other without seeing each other's records.
 */
export function makeCrm(name = 'Test company') {
  const company = randomUUID();
  // The company's own record has the company's id as its id, which is how `record('company',
  // company)` finds it elsewhere.
  write(() => keep('company', { name, quoteWord: 'Quote' }, { id: company, company }));
  return {
    company,
    /** As the Owner copies them from its page. */
    link: () => ({ crmUrl: localSite('crm'), key: write(() => makeKey(company)) }),
    // Answers the new client's id, which the other functions take. The last activity is now, so
    // the client does not start out as inactive.
    addClient: (clientName: string, email: string): string =>
      write(() =>
        keep(
          'client',
          {
            name: clientName,
            kind: 'person',
            emails: [email],
            since: '2024-03-01',
            lastActivityAt: now(),
            lookedAfterBy: null,
          },
          { company },
        ),
      ),
    addNote: (clientId: string, body: string): string =>
      write(() => keep('note', { body, at: now() }, { company, clientId })),
    /** Something to be sorted out, which Sibbo has noticed. */
    addMemory: (clientId: string, text: string): string => {
      // `as const` keeps these as the exact words that the record's type allows, instead of any
      // string.
      const told = { text, kind: 'issue', source: 'noticed', status: 'open' } as const;
      return write(() =>
        keep('memory', { ...told, pinned: false, at: now(), byUserId: '' }, { company, clientId }),
      );
    },
    // Nothing is paid yet, so all 120,000 are owed unless the state is `paid` or `void`. With
    // `overdue` the invoice counts as at least one day late, whatever the clock says.
    addInvoice: (clientId: string, state: Contents['invoice']['state'] = 'overdue'): string =>
      write(() => keep('invoice', { ...sold, number: 'INV-7', state, paidMinor: 0 }, { company, clientId })),
    /** All of it, or a part. */
    pay: (invoiceId: string, part?: number): void => {
      // A payment is kept with its client, so an invoice without one cannot be paid here.
      const invoice = record('invoice', invoiceId, company);
      if (!invoice?.clientId) throw new Error('There is no such invoice.');
      const { number: invoiceNumber, currency, totalMinor, clientId } = invoice;
      const amountMinor = part ?? totalMinor;
      // The payment refers to the invoice by its number, not its id, and is found again by that
      // number when payments are added up.
      const payment = { receivedOn: now().slice(0, 10), amountMinor, currency, invoiceNumber, voided: false };
      write(() => {
        keep('payment', payment, { company, clientId });
        // Only the full amount settles it. Paying 50,000 of 120,000 leaves the state as it was,
        // with 70,000 owing.
        const state = amountMinor === totalMinor ? 'paid' : invoice.state;
        changeRecord('invoice', invoiceId, { state, paidMinor: amountMinor });
      });
    },
    /** Switches its Halvo Qimo on. */
    addQimo: (profile: Contents['qimo']['profile']): string =>
      write(() => keep('qimo', { enabled: true, profile, joined: false }, { company })),
    // A draft that nobody has answered. Its new key is what `quoteWithKey` looks for and what the
    // buttons in the e-mail carry.
    addQuote: (clientId: string): string =>
      write(() =>
        keep(
          'quote',
          {
            ...sold,
            number: 'Q-7',
            state: 'draft',
            invoiced: false,
            validUntil: null,
            key: newKey(),
            ticketId: null,
            mailboxId: null,
            to: null,
            answer: null,
          },
          { company, clientId },
        ),
      ),
    addDocument: async (clientId: string, title = 'Plan'): Promise<string> => {
      // The content and the record share this id, so it is made before either is kept.
      const id = randomUUID();
      const content = Buffer.from(title);
      await keepContent(id, content);
      // The size is counted in bytes, not letters: "Plan" gives 4, but a title with accents gives
      // more than it has letters.
      const document = { title, fileName: `${title}.txt`, size: content.length, from: null };
      return write(() => keep('document', document, { id, company, clientId }));
    },
    /** Gives somebody of Halvo Varno a role there. */
    employ: (userId: string, role: 'owner' | 'admin' | 'staff') => {
      // The seat is given by e-mail address, so the address is looked up from the user's id first.
      const user = get<{ email: string }>(sql`select email from users where id = ${userId}`);
      const seat = { product: 'halvocrm', orgId: company, orgName: name, email: user?.email ?? '', role };
      write(() => giveSeat(seat));
    },
    // Looks only in this company, so a record of another one comes back as undefined.
    record: <Of extends Kind>(kind: Of, id: string): Kept<Of> | undefined => record(kind, id, company),
  };
}

/** The same CRM at the end of a bad line: it gets what is asked, and its answers may be lost on their way. */
export async function openBadLine() {
  // False loses nothing, true loses every answer, and a string loses those whose URL contains it.
  let losing: boolean | string = false;
  const line = createServer((request, response) => {
    // The server does not wait for its handler's promise, so the work is a function of its own
    // whose failure is caught below. Otherwise an error would be an unhandled rejection and leave
    // the caller waiting.
    const pass = async () => {
      const { method = 'GET', url = '/', headers } = request;
      const body = await buffer(request);
      // The incoming `url` is only a path, so it needs a host in front. A body is passed only if
      // there is one, because a GET request with a body throws.
      const asked = new Request(`http://crm.localhost${url}`, {
        method,
        headers: headers as Record<string, string>,
        ...(body.length > 0 && { body: new Uint8Array(body) }),
      });
      // The request is carried out before it is decided whether the answer gets lost. That order
      // is the point: the caller sees a broken connection although the work was done, and may ask
      // again.
      const answer = await answerInPlace(asked);
      if (losing === true || (losing !== false && url.includes(losing))) {
        response.destroy();
        return;
      }
      // Only status and body are passed on, not the answer's headers.
      response.writeHead(answer.status).end(new Uint8Array(await answer.arrayBuffer()));
    };
    pass().catch((error: unknown) => response.destroy(error as Error));
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(line, 'listening');
  return {
    url: `http://127.0.0.1:${(line.address() as AddressInfo).port}`,
    /** All of them, or those to paths with these words. */
    loseAnswers: (which: boolean | string) => {
      // Read anew for each request, after its work is done, so a test can switch it between two
      // requests.
      losing = which;
    },
    close: () => line.close(),
  };
}
