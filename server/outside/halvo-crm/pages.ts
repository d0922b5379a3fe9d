/** The CRM's own pages, as far as Halvo Varno meets them. */
import { html } from 'hono/html';
import { localSite } from '#server/core/local-sites.ts';
import { settings } from '#server/core/settings.ts';
import { type Content, card } from '../halvo-account/card.ts';
import { CALENDARS_PAGE, calendarsThere } from './calendars.ts';
import { type Kept, type Kind, money, ofClient, recordsOf } from './records.ts';

/**
 * `company` is the id by which records are looked up; `companyName` is for display alone, and
 * falls back to that id where the company has no record.
 */
export type Visitor = { userId: string; name: string; company: string; companyName: string };

/**
 * Has to agree with the paths under which the routes are registered, since links and form actions
 * here are built from it.
 */
const HOME = '/halvo-crm';

/**
 * The frame around every page that needs a visitor. `html` escapes the strings put into it, such
 * as names and titles, but leaves `content` as it is, because that was itself made with `html`; a
 * plain string of markup would show as text. The person's name links to `?other`, which offers the
 * choice of people again although the cookie is still there.
 */
function page({ name, companyName }: Visitor, title: string, content: Content) {
  return html`<!doctype html>
    <html lang="en" data-theme="linen">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title} · Halvo CRM</title>
        <link rel="icon" href="data:," />
        <link rel="stylesheet" href="${HOME}/look.css" />
      </head>
      <body>
        <header>
          <b>Halvo CRM</b> <span>${companyName}</span>
          <nav>
            <a href="${HOME}/clients">Clients</a>
            <a href="${HOME}/varno">Halvo Varno</a>
            <a href="${HOME}/qimo">Halvo Qimo</a>
            <a href="${CALENDARS_PAGE}">Calendars</a>
            <a href="${HOME}/add-ons">More, Add-ons</a>
          </nav>
          <a href="${HOME}?other">${name}</a>
        </header>
        <main aria-label="${title}">${content}</main>
      </body>
    </html>`;
}

/**
 * Somebody to choose: one person in one company, so the same `id` may come more than once with
 * different companies.
 */
type Person = { id: string; name: string; company: string };

/**
 * Every button shares the name `person`, and a form sends the value of the pressed one alone. That
 * value is the id, a space and the company, which goes into the cookie as it stands and is split
 * at the space when it is read. Changing the separator here means changing it there too.
 */
export const choosePerson = (people: readonly Person[]) =>
  card(
    'Halvo CRM',
    'Who are you?',
    html`<p>This page stands in for Halvo CRM on your own computer.</p>
      <form method="post" action="${HOME}">
        ${people.map(
          ({ id, name, company }) =>
            html`<button class="person" name="person" value="${id} ${company}">
              <span class="avatar">${name.slice(0, 1)}</span><b>${name}</b>
            </button>`,
        )}
      </form>`,
  );

/**
 * The clients come sorted by name, then by id, as `recordsOf` orders them. Each links to its own
 * page by id, so two clients with the same name stay distinct.
 */
export const clientsPage = (visitor: Visitor) =>
  page(
    visitor,
    'Clients',
    html`<h1>Clients</h1>
      <ul class="list">
        ${recordsOf('client', visitor.company).map(
          ({ id, name, emails }) =>
            html`<li><a href="${HOME}/clients/${id}">${name}</a> <small>${emails.join(', ')}</small></li>`,
        )}
      </ul>`,
  );

/**
 * Without rows nothing is drawn, not even the heading, so callers can pass whatever they found
 * without testing it. A client with two jobs and no quotes gets "Jobs" with two lines and no
 * "Quotes" at all.
 */
const section = (title: string, rows: readonly Content[]) =>
  rows.length > 0
    ? html`<h2>${title}</h2>
        <ul class="list">
          ${rows}
        </ul>`
    : html``;

/**
 * The caller has to make sure that `client` belongs to the visitor's company: `ofClient` looks by
 * the client's id alone and does not check the company again.
 */
export function clientPage(visitor: Visitor, client: Kept<'client'>, seesMoney: boolean) {
  const { id, name, emails, lookedAfterBy } = client;
  // For somebody who may not see money the amount becomes an empty text, while number, lines and
  // state of the quote or invoice stay visible. Any new place that shows a price should go through
  // this.
  const amount = (sold: Kept<'invoice'> | Kept<'quote'>) =>
    seesMoney ? money(sold.totalMinor, sold.currency) : '';
  // The `id` on each job, quote, invoice and document is what the part after `#` in the addresses
  // from `pageOf` points to, so those links break if it is dropped. Tickets are fetched for the
  // whole company and then filtered, because a ticket's content names its client and that may
  // change: `asKept` lets the content win over the column, whereas `ofClient` would search the
  // column.
  return page(
    visitor,
    name,
    html`<h1>${name}</h1>
      <p>${emails.join(', ')}${lookedAfterBy && ` · looked after by ${lookedAfterBy}`}</p>
      ${section(
        'Jobs',
        ofClient('job', id).map(
          (job) => html`<li id="${job.id}">${job.title} <small>${job.stage}</small></li>`,
        ),
      )}
      ${section(
        'Quotes',
        ofClient('quote', id).map(
          (quote) =>
            html`<li id="${quote.id}">
              ${quote.number}: ${quote.lines.join(', ')} <small>${amount(quote)} · ${quote.state}</small>
            </li>`,
        ),
      )}
      ${section(
        'Invoices',
        ofClient('invoice', id).map(
          (invoice) =>
            html`<li id="${invoice.id}">
              ${invoice.number}: ${invoice.lines.join(', ')} <small>${amount(invoice)} · ${invoice.state}</small>
            </li>`,
        ),
      )}
      ${section(
        'Documents',
        ofClient('document', id).map(
          (document) =>
            html`<li id="${document.id}"><a href="${HOME}/documents/${document.id}">${document.title}</a></li>`,
        ),
      )}
      ${section(
        'Tickets in Halvo Varno',
        recordsOf('ticket', visitor.company)
          .filter(({ clientId }) => clientId === id)
          .map(
            ({ number, subject, status, url }) =>
              html`<li><a href="${url}">#${number} ${subject}</a> <small>${status.replaceAll('_', ' ')}</small></li>`,
          ),
      )}`,
  );
}

/** `key`: a new one, which nobody sees again. */
export const addOnsPage = (visitor: Visitor, key?: string) =>
  page(
    visitor,
    'Add-ons',
    html`<h1>Add-ons</h1>
      <h2>Halvo Varno</h2>
      <p>In Halvo Varno, open Settings, Connected apps, and paste the address and the key there.</p>
      ${
        key
          ? html`<dl>
              <dt>Halvo CRM address</dt>
              <dd><code>${localSite('crm')}</code></dd>
              <dt>Connection key</dt>
              <dd><code data-key>${key}</code></dd>
            </dl>`
          : html`<form method="post" action="${HOME}/add-ons"><button>Make a connection key</button></form>`
      }`,
  );

/** The CRM's own Halvo Qimo: what it knows of the business, and whether Halvo Varno shares that. */
export function qimoPage(visitor: Visitor) {
  // The first record counts, and there may be none. The page then says that it is not switched on.
  const [qimo] = recordsOf('qimo', visitor.company);
  // The empty object lets the names be taken out even without a record: each is then `undefined`,
  // and the parts below leave themselves out.
  const { businessName, whatWeDo, customers, goals, updatedBy } = qimo?.profile ?? {};
  // Three states are told apart: no record, a record that is shared, and one that could be joined.
  // Parts of the profile that are empty are filtered out, so with only `goals` filled in the list
  // has one line, and with nothing filled in `section` drops the heading too.
  return page(
    visitor,
    'Halvo Qimo',
    html`<h1>Halvo Qimo</h1>
      <p>${!qimo ? 'It is not switched on here.' : qimo.joined ? 'Shared with Halvo Varno.' : 'Halvo Varno can join it.'}</p>
      ${section(
        businessName || 'About the business',
        [whatWeDo, customers, goals].filter(Boolean).map((words) => html`<li>${words}</li>`),
      )}
      <p>${updatedBy ? `Last changed by ${updatedBy}.` : ''}</p>`,
  );
}

/**
 * The keys are the provider values that the form sends and that calendar records carry; the values
 * are the names people read. The order here is the order on the page.
 */
const CALENDARS = { google: 'Google', microsoft: 'Outlook', icloud: 'iCloud', zoom: 'Zoom' } as const;

/**
 * Lists every provider, connected or not, and looks up the visitor's own calendar for each. One
 * form serves them all: the pressed button sends its provider, and the same request connects or
 * disconnects, so the label has to follow from whether a calendar was found. Where none is, the
 * label and the warning come out as `undefined` and `false`, which `html` leaves blank.
 */
export function calendarsPage(visitor: Visitor) {
  const connected = calendarsThere(visitor.company, visitor.userId);
  return page(
    visitor,
    'Calendars',
    html`<h1>Your calendars</h1>
      <form method="post" action="${CALENDARS_PAGE}">
        <ul class="list">
          ${Object.entries(CALENDARS).map(([provider, name]) => {
            const calendar = connected.find((one) => one.provider === provider);
            return html`<li>
              ${name} <small>${calendar?.label} ${calendar?.status === 'attention' && 'Needs attention'}</small>
              <button name="provider" value="${provider}">${calendar ? 'Disconnect' : 'Connect'}</button>
            </li>`;
          })}
        </ul>
      </form>`,
  );
}

/**
 * What a row needs for sharing: kind and id find the record, and the title is for reading.
 */
type Shareable = { kind: 'client' | 'job' | 'task' | 'document'; id: string; title: string };

/**
 * The `data-` attributes are read by `host.js`: a click on either button takes kind and id from
 * this row, and dragging the row takes the title as well. Renaming one here breaks it there
 * without any error from the types.
 */
const shareable = ({ kind, id, title }: Shareable) =>
  html`<li draggable="true" data-kind="${kind}" data-id="${id}" data-title="${title}">
    ${title}
    <span><button data-do="share">Share</button> <button data-do="discuss">Discuss</button></span>
  </li>`;

/**
 * These rows can be e-mailed but not dragged or shared. The kind reaches the server with the click
 * and decides whether a quote or an invoice is prepared.
 */
const sendable = (kind: 'invoice' | 'quote', { id, number }: { id: string; number: string }) =>
  html`<li data-kind="${kind}" data-id="${id}">${number} <button data-do="email">Email</button></li>`;

/** Holds the app in a frame, and beside it the records of the clients. `host.js` is what the two say to each other. */
export function varnoPage(visitor: Visitor) {
  const { company } = visitor;
  // Tells the app that it is embedded and from which origin. `URLSearchParams` encodes the colon
  // and slashes of that address, so it stays one value in the query.
  const query = new URLSearchParams({ embed: 'crm', origin: localSite('crm') });
  const within = <Of extends Kind>(kind: Of, clientId: string) => ofClient(kind, clientId);
  // Each client's block carries the contact details for its own buttons, with the first e-mail
  // address or an empty text. The rows inside have a `data-id` of their own, which `host.js`
  // prefers. It writes its notes into the `output` and puts news after it, so the page needs
  // exactly these elements. The script is a module and therefore runs after the document is
  // parsed, when the frame can be found.
  return page(
    visitor,
    'Halvo Varno',
    html`<div class="desk">
        <aside aria-label="Clients">
          <h1>Clients</h1>
          ${recordsOf('client', company).map(
            ({ id, name, emails }) =>
              html`<details data-client="${id}" data-name="${name}" data-email="${emails[0] ?? ''}" data-tel="+1 (604) 555-0142">
                <summary>${name}</summary>
                <p>
                  <button data-do="tickets">Tickets</button> <button data-do="new-ticket">New ticket</button>
                  <button data-do="write">Write</button> <button data-do="call">Call</button>
                  <button data-do="text">Text</button>
                </p>
                <ul>
                  ${shareable({ kind: 'client', id, title: name })}
                  ${within('job', id).map((job) => shareable({ kind: 'job', id: job.id, title: job.title }))}
                  ${within('document', id).map((document) =>
                    shareable({ kind: 'document', id: document.id, title: document.title }),
                  )}
                  ${within('invoice', id).map((invoice) => sendable('invoice', invoice))}
                  ${within('quote', id).map((quote) => sendable('quote', quote))}
                </ul>
              </details>`,
          )}
          <output></output>
        </aside>
        <iframe
          title="Halvo Varno"
          src="${settings.url}/app?${query}"
          allow="microphone; camera; clipboard-write; display-capture; fullscreen"
        ></iframe>
      </div>
      <script type="module" src="${HOME}/host.js"></script>`,
  );
}

/** What the client of a quote sees. */
export const quotePage = (quote: Kept<'quote'>, word: string, chosen: string | null) =>
  card(
    'Halvo CRM',
    `${word} ${quote.number}`,
    html`<p>${quote.lines.join(', ')}: ${money(quote.totalMinor, quote.currency)}</p>
      ${
        quote.answer
          ? html`<p>Thank you. Your answer has been noted.</p>`
          : html`<form method="post">
              <label>Your name <input name="name" maxlength="120" autocomplete="name" /></label>
              <label>Anything to add? <input name="note" maxlength="2000" autofocus /></label>
              <button class="go" name="answer" value="accepted">Accept</button>
              <button class="other" name="answer" value="changes">Ask for changes</button>
              <button class="other" name="answer" value="declined">Decline</button>
              ${chosen === 'changes' ? html`<p>Tell what should be different.</p>` : ''}
            </form>`
      }`,
  );
