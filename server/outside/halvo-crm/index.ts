/**
 * Stands in for Halvo CRM on a server for this computer alone: at `crm.localhost`, which browsers take for another website.
 *
 * answering.ts  what it answers Halvo Varno, as `#shared/rules/crm-exchange.ts` has it
 * records.ts    what it keeps; clients.ts: what it tells of a client, by the role of whoever asks
 * calendars.ts  people's own calendars there
 * schedule.ts   people's appointments
 * work/         what people look up and do there by way of Sibbo; once.ts: each once, and taken back by its key
 * requests.ts   for whom it is asked, and what they may see
 * selling.ts    invoices and quotes go to clients, who answer
 * pages.ts      its pages; host.js: what the page that holds the app says to it
 */
import { readFileSync } from 'node:fs';
import { all, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { contentAnswer } from '#server/core/files.ts';
import { notFound } from '#server/core/refusal.ts';
import { readForm, readJson } from '#server/core/requests/bodies.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { cookieValue, openRoute } from '#server/core/routes.ts';
import { CRM_CARD_KINDS, type CrmCardKind, QUOTE_ANSWERS } from '#shared/vocabulary/crm.ts';
import { makeKey, shareToken } from './answering.ts';
import { CALENDARS_PAGE, isCalendarProvider, turnCalendar } from './calendars.ts';
import { seesMoney } from './clients.ts';
import { lacksDemoClients, writeDemoClients, writeDemoDocuments } from './demo.ts';
import {
  addOnsPage,
  calendarsPage,
  choosePerson,
  clientPage,
  clientsPage,
  qimoPage,
  quotePage,
  type Visitor,
  varnoPage,
} from './pages.ts';
import { contentPath, record } from './records.ts';
import { answerQuote, prepareEmail, quoteWithKey } from './selling.ts';

/**
 * Holds who is looking, as "id company" in URL encoding. The POST on `HOME` writes it and
 * `visitorOf` reads it back.
 */
const COOKIE = 'halvo_crm';
const HOME = '/halvo-crm';

export const domain: Domain = {
  name: 'halvo-crm',
  after: ['tickets', 'halvo-apps'],
  notExported: ['standInCrm'],
  tables: {
    'records of the stand-in for the CRM': `
    create table standInCrm (
      id text primary key,
      company text not null,
      kind text not null,
      clientId text,
      content text not null,                  -- as JSON
      onceAs text,                            -- what is made twice under the same key is made once
      unique (company, onceAs)
    ) strict, without rowid;
    create index standInCrmOfCompany on standInCrm (company, kind);
    create index standInCrmOfClient on standInCrm (clientId, kind);`,
  },
  demo: writeDemoClients,
  demoFiles: writeDemoDocuments,
  // Runs the demo writers when their clients are lacking. The records are written before `start`
  // returns. The files follow in the background, and a failure there is logged without stopping
  // the server.
  start: () => {
    // Data from before there was a CRM have the demo companies, and nothing of them there.
    if (lacksDemoClients()) {
      write(writeDemoClients);
      void writeDemoDocuments().catch(console.error);
    }
    return () => {};
  },
  routes: [
    openRoute('GET', HOME, (request) => {
      // `?other` shows the choice of people even to somebody already chosen. Without it, a known
      // visitor would be sent on to the clients and could not switch.
      const isOther = new URL(request.url).searchParams.has('other');
      return visitorOf(request) && !isOther ? to(`${HOME}/clients`) : show(choosePerson(people()));
    }),
    openRoute('POST', HOME, async (request) => {
      needHere(request);
      const person = (await readForm(request)).get('person') ?? '';
      // The value has a space between the id and the company, so it is encoded here and decoded in
      // `visitorOf`. It is not checked at this point: a person who is not in `people()` is turned
      // back at the next request.
      const cookie = `${COOKIE}=${encodeURIComponent(person)}; Path=${HOME}; HttpOnly; SameSite=Lax`;
      return to(`${HOME}/clients`, { 'set-cookie': cookie });
    }),
    openRoute('GET', `${HOME}/clients`, (request) => asVisitor(request, clientsPage)),
    openRoute('GET', `${HOME}/clients/:id`, (request, { id }) =>
      asVisitor(request, (visitor) => {
        // The visitor's company is part of the lookup, so the id of another company's client is
        // answered as not found, just like an id that does not exist.
        const client = record('client', id, visitor.company);
        if (!client) throw notFound();
        // Whether amounts are shown is decided here by the visitor's role in the company, and the
        // page is merely told the outcome.
        return clientPage(visitor, client, seesMoney(visitor.company, visitor.userId));
      }),
    ),
    openRoute('GET', `${HOME}/documents/:id`, (request, { id }) => {
      const document = record('document', id, visitorOf(request)?.company ?? '');
      if (!document) throw notFound();
      return contentAnswer(request, { path: contentPath(id), name: document.fileName, version: id });
    }),
    openRoute('GET', `${HOME}/add-ons`, (request) => asVisitor(request, (visitor) => addOnsPage(visitor))),
    openRoute('POST', `${HOME}/add-ons`, (request) =>
      asVisitor(request, (visitor) =>
        addOnsPage(
          visitor,
          write(() => makeKey(visitor.company)),
        ),
      ),
    ),
    openRoute('GET', `${HOME}/qimo`, (request) => asVisitor(request, qimoPage)),
    openRoute('GET', CALENDARS_PAGE, (request) => asVisitor(request, calendarsPage)),
    openRoute('POST', CALENDARS_PAGE, async (request) => {
      // Unlike the pages, which send a stranger to the choice of people, requests that change
      // something or answer with data refuse one through `needVisitor`.
      const { company, userId } = needVisitor(request);
      const provider = (await readForm(request)).get('provider') ?? '';
      // An unknown provider changes nothing, and the page is shown again as it was.
      if (isCalendarProvider(provider)) turnCalendar(company, userId, provider);
      return to(CALENDARS_PAGE);
    }),
    openRoute('GET', `${HOME}/varno`, (request) => asVisitor(request, varnoPage)),
    openRoute('POST', `${HOME}/shares`, async (request) => {
      const visitor = needVisitor(request);
      const { kind, id } = (await readJson(request)) as { kind: CrmCardKind; id: string };
      // The cast on the body checks nothing at run time, so the kind is tested against the list
      // before a token is made. An unlisted kind and a record without a token both end as not
      // found.
      const shared = CRM_CARD_KINDS.includes(kind) && shareToken(visitor.company, kind, id);
      if (!shared) throw notFound();
      return shared;
    }),
    openRoute('POST', `${HOME}/emails`, async (request) => {
      const visitor = needVisitor(request);
      const { kind, id } = (await readJson(request)) as { kind: string; id: string };
      // Every kind other than `quote` is taken as an invoice, so the lookup that follows decides
      // whether the id fits.
      return { emailId: await prepareEmail(kind === 'quote' ? 'quote' : 'invoice', id, visitor) };
    }),

    // For the clients, who come from an e-mail.
    openRoute('GET', `${HOME}/quotes/:key`, (request, { key }) => {
      needHere(request);
      // `answer` comes from the link that the client followed. It only shapes the page: opening
      // the link records nothing, which takes the POST below.
      return showQuote(key, new URL(request.url).searchParams.get('answer'));
    }),
    openRoute('POST', `${HOME}/quotes/:key`, async (request, { key }) => {
      needHere(request);
      const form = await readForm(request);
      const quote = quoteWithKey(key);
      // Finding the value in the list both checks it and narrows its type. Anything else gives
      // `undefined`, and no answer is recorded.
      const kind = QUOTE_ANSWERS.find((answer) => answer === form.get('answer'));
      // Blank fields become null: "  Ann " is kept as "Ann", and three spaces as null.
      const words = (name: string) => form.get(name)?.trim() || null;
      // An answer can be replaced until it has been told; after that, a second sending of the form
      // leaves it alone.
      if (quote && kind && !quote.answer?.isTold) {
        await answerQuote(quote, { kind, name: words('name'), note: words('note') });
      }
      // Reads the quote anew, so the page shows the answer just recorded. An unknown key ends here
      // as not found.
      return showQuote(key, null);
    }),

    openRoute('GET', `${HOME}/look.css`, () => {
      const look = '../../../web/foundation/look';
      // The order matters: of equally specific rules the later one wins, so the CRM's own sheet
      // can override the shared look.
      const sheets = [`${look}/tokens.css`, `${look}/base.css`, './look.css'];
      return ownFile(sheets, 'text/css');
    }),
    openRoute('GET', `${HOME}/host.js`, () => ownFile(['./host.js'], 'text/javascript')),
  ],
};

/**
 * Reads the files at each request and joins them in the order given, relative to this module. With
 * `no-cache` the browser asks again before it reuses a copy, so an edit shows on reload.
 */
const ownFile = (names: readonly string[], type: string) =>
  new Response(names.map((name) => readFileSync(new URL(name, import.meta.url), 'utf8')).join('\n'), {
    headers: { 'content-type': `${type}; charset=utf-8`, 'cache-control': 'no-cache' },
  });

/**
 * `no-store`, because the same address gives different pages to different visitors.
 */
const show = (content: { toString: () => string }) =>
  new Response(String(content), {
    headers: { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' },
  });

/**
 * 303 makes the browser follow with a GET, so reloading after a form does not send the form again.
 */
const to = (location: string, headers: Record<string, string> = {}) =>
  new Response(null, { status: 303, headers: { location, ...headers } });

/**
 * The heading uses the company's own word for a quote, and "Quote" where its record is missing.
 */
function showQuote(key: string, chosen: string | null): Response {
  const quote = quoteWithKey(key);
  if (!quote) throw notFound();
  return show(quotePage(quote, record('company', quote.company)?.quoteWord ?? 'Quote', chosen));
}

/** Nobody signs in here, so it is for this computer's own people alone. */
function needHere(request: Request): void {
  if (!isFromHere(request)) throw notFound();
}

/**
 * One row for each seat, matched to a user by e-mail address. Somebody with seats in two companies
 * appears twice, which is why a person is identified by id and company together.
 */
const people = () =>
  all<{ id: string; name: string; company: string }>(
    sql`select users.id, displayName as name, orgId as company
        from seatsElsewhere join users on users.email = seatsElsewhere.email
        where product = 'halvocrm' order by orgId, displayName`,
  );

/**
 * The cookie is merely a claim: its two halves must match a row of `people()` at every request, so
 * somebody who loses the seat is no longer a visitor. A missing cookie matches nobody. `needHere`
 * comes first, so callers from elsewhere are refused before the cookie is read.
 */
function visitorOf(request: Request): Visitor | undefined {
  needHere(request);
  const [id, company] = decodeURIComponent(cookieValue(request, COOKIE) ?? '').split(' ');
  const person = people().find((one) => one.id === id && one.company === company);
  return (
    person && {
      userId: person.id,
      name: person.name,
      company: person.company,
      companyName: record('company', person.company)?.name ?? person.company,
    }
  );
}

function needVisitor(request: Request): Visitor {
  const visitor = visitorOf(request);
  if (!visitor) throw notFound();
  return visitor;
}

/**
 * For pages a person opens: without a visitor it leads to the choice of people instead of an
 * error. `pageFor` runs only once the visitor is known.
 */
function asVisitor(request: Request, pageFor: (visitor: Visitor) => { toString: () => string }): Response {
  const visitor = visitorOf(request);
  return visitor ? show(pageFor(visitor)) : to(HOME);
}
