/** Answers this server in the place of the CRM, as `#shared/rules/crm-exchange.ts` has it. */
import { createReadStream, existsSync } from 'node:fs';
import { Readable } from 'node:stream';
import { Hono } from 'hono';
import { now } from '#server/core/clock.ts';
import { sql, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { Refusal } from '#server/core/refusal.ts';
import { seal } from '#server/core/secrets.ts';
import { onLoopback } from '#server/core/settings.ts';
import type { CrmCard } from '#shared/rules/crm.ts';
import {
  crmClientLookupRule,
  crmDocumentClientRule,
  crmDocumentHeaders,
  crmEmailOutcomeRule,
  crmHelloRule,
  crmJoinQimoRule,
  crmProfileRule,
  crmRedeemRule,
  crmSearchRule,
  crmTicketRule,
  newCrmClientRule,
} from '#shared/rules/crm-exchange.ts';
import { CRM_API, CRM_KEY_PREFIX, type CrmCardKind } from '#shared/vocabulary/crm.ts';
import { calendars } from './calendars.ts';
import { clientRecord, seesMoney, soldRecord, summaryOf, topClients } from './clients.ts';
import {
  changeRecord,
  contentPath,
  type Kept,
  keep,
  keepContent,
  madeAs,
  pageOf,
  record,
  recordsOf,
  recordsWhere,
} from './records.ts';
import { type Caller, checked, needed, refuse } from './requests.ts';
import { schedule } from './schedule.ts';
import { billing } from './work/billing.ts';
import { clientWork } from './work/clients.ts';
import { memoryWork } from './work/memories.ts';
import { once } from './work/once.ts';
import { taskWork } from './work/tasks.ts';

/** Whether the address is that of the stand-in, which only a server for this very computer has. */
export const isStandIn = (origin: string): boolean =>
  onLoopback() && URL.parse(origin)?.hostname === 'crm.localhost';

/** What the CRM would answer. */
export const answerInPlace = async (request: Request): Promise<Response> => crm.fetch(request);

/**
 * What a share token stands for until it is redeemed: the company it was made for, the card as it
 * was at that moment, and a file name for documents only.
 */
type Shared = { company: string; card: CrmCard; fileName: string | null };
/**
 * Ten minutes, or 600,000 ms. After that the redeem route has nothing to find and answers 404.
 */
const SHARE_LIFE_MS = 10 * 60_000;
/**
 * One store for the whole module, because `shareToken` puts values in and the redeem route takes
 * them out.
 */
const shares = oneTimeValues<Shared>(SHARE_LIFE_MS);

/** What a page of the CRM hands to the app in its frame. */
export function shareToken(
  company: string,
  kind: CrmCardKind,
  id: string,
): { token: string; card: CrmCard & { file: object | null } } | undefined {
  const shared = asShared(company, kind, id);
  // No token is made for a record that this company does not have, so the caller must be ready for
  // undefined.
  if (!shared) return undefined;
  const document = kind === 'document' ? record('document', id, company) : undefined;
  const { fileName = '', size } = document ?? {};
  // The kind is whatever follows the last dot: `Floor plan.pdf` gives `pdf`. Cards that are not of
  // documents carry `file: null`.
  const file = document ? { fileName, size, kind: fileName.split('.').at(-1) } : null;
  // Three parts with dots between them. Redeeming reads only the third, so the kept value itself
  // must contain no dot; the id in the middle is not looked at there.
  const token = `v3.${id.replaceAll('-', '')}.${shares.keep(shared)}`;
  return { token, card: { ...shared.card, file } };
}

function asShared(company: string, kind: CrmCardKind, id: string): Shared | undefined {
  // Asking with the company keeps one company from sharing a record of another by its id.
  const found: Kept<CrmCardKind> | undefined = record(kind, id, company);
  if (!found) return undefined;
  const client = found.clientId ? record('client', found.clientId) : undefined;
  // Clients and other records without a title go by their name.
  const title = 'title' in found ? found.title : found.name;
  const card = { kind, id: found.id, title, subtitle: client?.name ?? null, url: pageOf(kind, found) };
  return { company, card, fileName: 'fileName' in found ? found.fileName : null };
}

/**
 * The routes below are relative to `CRM_API`, and `answerInPlace` hands whole requests to this
 * app. The order of registration matters: the key check has to stand before the routes that read
 * `company` and `keyId`.
 */
const crm = new Hono<Caller>().basePath(CRM_API);

crm.onError((error, c) => {
  // A `Refusal` is an expected answer and keeps its own status and code. Anything else is logged
  // and becomes a 500 with the code `internal`.
  if (!(error instanceof Refusal)) console.error(error);
  const status = error instanceof Refusal ? error.status : 500;
  const code = error instanceof Refusal ? error.code : 'internal';
  // The cast is for the type of `c.json` only; the status that goes out is still the one worked
  // out above.
  return c.json({ error: { code, message: error.message } }, status as 422);
});

// Finds the connection key by its hash, as `makeKey` stored it, and sets the company for the
// handlers after it. They take the company from here and not from the request, which is what keeps
// each key to its own company's records.
crm.use(async (c, next) => {
  const [, given = ''] = /^Bearer (\S+)$/.exec(c.req.header('authorization') ?? '') ?? [];
  const [key] = recordsWhere('key', sql`content ->> 'hash' = ${hashOf(given)}`);
  if (!key) return c.json({ error: { message: 'This key is not known here.' } }, 401);
  c.set('company', key.company);
  c.set('keyId', key.id);
  return next();
});

// Mounted after the key check, so these routes pass through it too. They also come before the
// routes below, and would answer first if a path were in both.
for (const work of [schedule, calendars, clientWork, memoryWork, taskWork, billing]) crm.route('/', work);

crm.put('/connection', async (c) => {
  const { url } = checked(crmHelloRule, await c.req.json());
  write(() => {
    // A new key takes the place of the ones before.
    for (const { id } of recordsOf('key', c.get('company'))) {
      // Leaves one key of the company with an address. With keys A, B and C and a call made with
      // B, B gets the url while A and C get null.
      changeRecord('key', id, { varno: id === c.get('keyId') ? url : null });
    }
  });
  const company = record('company', c.get('company'));
  return c.json({ organization: { id: c.get('company'), name: company?.name ?? '' } });
});

crm.post('/clients/lookup', async (c) => {
  const { emails } = checked(crmClientLookupRule, await c.req.json());
  const clients = recordsOf('client', c.get('company'));
  // Only the stored address is put in lower case here, so those from the request have to be in
  // lower case by now. An address that two clients share returns both, and the caller has to
  // choose.
  const found = clients.filter((client) =>
    client.emails.some((email) => emails.includes(email.toLowerCase())),
  );
  return c.json({ data: found.map(clientRecord) });
});

const MOST_FOUND = 20;

crm.post('/search', async (c) => {
  const { words, kinds, clientId, byUserId } = checked(crmSearchRule, await c.req.json());
  const company = c.get('company');
  const withMoney = seesMoney(company, byUserId);
  // Each card travels with `of`, the client it belongs to, because the card itself does not say.
  // For a client that is its own id, so a search within one client finds the client as well as its
  // jobs, invoices and quotes.
  const found = [
    ...recordsOf('client', company).map((client) => ({ of: client.id, card: clientRecord(client) })),
    ...recordsOf('job', company).map((job) => ({
      of: job.clientId,
      card: {
        kind: 'job' as const,
        id: job.id,
        title: job.title,
        subtitle: job.stage,
        url: pageOf('job', job),
      },
    })),
    ...(['invoice', 'quote'] as const).flatMap((kind) =>
      recordsOf(kind, company).map((sold) => ({
        of: sold.clientId,
        card: soldRecord(kind, sold, withMoney),
      })),
    ),
  ].filter(({ of, card }) => {
    // The amount is part of the subtitle only if `withMoney` is true, so somebody who may not see
    // amounts cannot find an invoice by searching for one either.
    const text = JSON.stringify([card.title, card.subtitle, 'emails' in card && card.emails]).toLowerCase();
    // All words must occur, in any order and also inside longer words. An empty list of words
    // leaves the kind and the client as the only conditions.
    return (
      kinds.some((kind) => kind === card.kind) &&
      (!clientId || of === clientId.toLowerCase()) &&
      words.every((word) => text.includes(word.toLowerCase()))
    );
  });
  // The cut comes after the filter and keeps the order of the lists above: with 18 clients and 5
  // jobs found, the answer has the 18 clients and the first 2 jobs.
  return c.json({ data: found.slice(0, MOST_FOUND).map(({ card }) => card) });
});

crm.post('/clients', async (c) => {
  const { name, kind, email } = checked(newCrmClientRule, await c.req.json());
  return once(c, ({ make }) => {
    const about = { since: now().slice(0, 10), lastActivityAt: now(), lookedAfterBy: null };
    const id = make('client', { ...about, name, kind, emails: email === null ? [] : [email] }, null);
    // Reads the new client back, so that the answer has the same form as in a lookup or a search.
    return clientRecord(needed('client', id, c.get('company')));
  });
});

crm.get('/clients/top', (c) => c.json({ data: topClients(c.get('company')) }));

crm.get('/clients/:id/summary', (c) =>
  c.json(summaryOf(needed('client', c.req.param('id'), c.get('company')), c.req.query('byUserId') ?? '')),
);

crm.put('/tickets/:id', async (c) => {
  const ticket = checked(crmTicketRule, await c.req.json());
  const [id, company] = [c.req.param('id'), c.get('company')];
  write(() => {
    // Read inside the write, so that comparing the versions and storing the ticket belong
    // together. With version 7 stored, a 6 is dropped, while a 7 or an 8 is written. The answer is
    // the same in each case, so the sender does not learn that its version was too old.
    const known = record('ticket', id, company);
    // What was underway longest may come last.
    if (known && known.version > ticket.version) return;
    if (known) changeRecord('ticket', id, ticket);
    else keep('ticket', ticket, { id, company });
  });
  return c.json({});
});

/**
 * The answer for a company without a Qimo record, so that the caller gets an object and not an
 * error.
 */
const NO_QIMO = { enabled: false, profile: null };

crm.get('/qimo', (c) => c.json(recordsOf('qimo', c.get('company'))[0] ?? NO_QIMO));

crm.put('/qimo/joined', async (c) => {
  checked(crmJoinQimoRule, await c.req.json());
  const [qimo] = recordsOf('qimo', c.get('company'));
  if (qimo) write(() => changeRecord('qimo', qimo.id, { joined: true }));
  return c.json(qimo ?? NO_QIMO);
});

crm.put('/qimo/profile', async (c) => {
  const profile = checked(crmProfileRule, await c.req.json());
  const [qimo] = recordsOf('qimo', c.get('company'));
  // Joining comes first: without a Qimo record, or before `/qimo/joined` was called, a profile is
  // refused.
  if (!qimo?.joined) throw refuse(409, 'Halvo Varno has not joined this Halvo Qimo.');
  // The later `updatedAt` wins. Unlike with tickets, an equal one changes nothing, so sending the
  // same profile twice writes once.
  const isNewer = !qimo.profile || qimo.profile.updatedAt < profile.updatedAt;
  if (isNewer) write(() => changeRecord('qimo', qimo.id, { profile }));
  return c.json({});
});

// The body is the bare file, so everything about it comes in the query and the headers.
crm.post('/documents', async (c) => {
  const { clientId } = checked(crmDocumentClientRule, c.req.query());
  const headers = checked(crmDocumentHeaders, c.req.header());
  const company = c.get('company');
  const client = needed('client', clientId, company);
  const onceAs = c.req.header('idempotency-key') ?? null;
  const earlier = madeAs(company, onceAs);
  // The same idempotency key for the same client gives the earlier id again, without reading the
  // body. For another client it is a conflict, since one key stands for one document.
  if (earlier && record('document', earlier)?.clientId !== client.id) {
    throw refuse(409, 'This document is already in Halvo CRM.');
  }
  const id = earlier ?? crypto.randomUUID();
  if (!earlier) {
    const content = new Uint8Array(await c.req.arrayBuffer());
    // The file is stored before its record. If storing fails, no record is left that points to a
    // missing file.
    await keepContent(id, content);
    // The name comes percent-encoded, as headers cannot carry every character: `Floor%20plan.pdf`
    // becomes `Floor plan.pdf`.
    const fileName = decodeURIComponent(headers['x-file-name']);
    const from = `${headers['x-varno-source']} ${headers['x-varno-source-id']}`;
    const document = { title: fileName, fileName, size: content.length, from };
    write(() => keep('document', document, { id, company, clientId: client.id, onceAs }));
  }
  return c.json({ id, url: pageOf('document', { id, clientId: client.id }) });
});

crm.get('/documents/:id/file', (c) => contentOf(needed('document', c.req.param('id'), c.get('company')).id));

crm.post('/shares/redeem', async (c) => {
  const { token } = checked(crmRedeemRule, await c.req.json());
  const shared = shares.find(token.split('.')[2] ?? '');
  // An unknown token, one past its time and one of another company all get the same 404, so the
  // answer does not tell which it was.
  if (shared?.company !== c.get('company')) throw refuse(404, 'That was shared too long ago.');
  return c.json({ card: shared.card, file: shared.fileName === null ? null : { fileName: shared.fileName } });
});

crm.get('/emails/:id', (c) => c.json(needed('email', c.req.param('id'), c.get('company')).email));
crm.get('/emails/:id/file', (c) => contentOf(needed('email', c.req.param('id'), c.get('company')).id));

crm.put('/emails/:id/outcome', async (c) => {
  const outcome = checked(crmEmailOutcomeRule, await c.req.json());
  const { id, email } = needed('email', c.req.param('id'), c.get('company'));
  write(() => {
    changeRecord('email', id, { outcome });
    // The outcome is kept for every email, also a failed one. Only a quote that did go out has
    // more to change.
    if (!outcome.ok || email.kind !== 'quote') return;
    const sent = {
      state: 'sent',
      ticketId: outcome.ticketId,
      mailboxId: email.mailboxId,
      to: email.to[0] ?? null,
    };
    // Only a draft becomes `sent`. A quote that is already further, such as an accepted one, keeps
    // its state, mailbox and recipient, and just learns its ticket.
    if (record('quote', email.recordId)?.state === 'draft')
      changeRecord('quote', email.recordId, sent as object);
    else changeRecord('quote', email.recordId, { ticketId: outcome.ticketId });
  });
  return c.json({});
});

function contentOf(id: string): Response {
  const path = contentPath(id);
  // The record and its file are stored apart, so a record that was found does not prove that the
  // file is there.
  if (!existsSync(path)) throw refuse(404, 'That file is not in Halvo CRM any more.');
  return new Response(Readable.toWeb(createReadStream(path)) as ReadableStream);
}

/** Part of a write: a new connection key, as its page shows it once. `varno`: where it is used already. */
export function makeKey(company: string, varno: string | null = null): string {
  const id = crypto.randomUUID();
  const key = `${CRM_KEY_PREFIX}${id.replaceAll('-', '')}_${newKey()}`;
  // The hash is of the whole key with its prefix, because the key check hashes everything after
  // `Bearer`. The id inside the key is also that of the record.
  keep('key', { hash: hashOf(key), sealed: seal(key), varno }, { id, company });
  return key;
}
