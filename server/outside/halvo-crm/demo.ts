/** The clients of the demo company. Those whom its tickets name are the same ones there. */

import { fromNow } from '#server/core/clock.ts';
import { all, get, sql, update, write } from '#server/core/database.ts';
import { CAFE_LINDEN, demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';
import { newKey } from '#server/core/keys.ts';
import { onLoopback } from '#server/core/settings.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { ClientType } from '#shared/vocabulary/sibbo.ts';
import { paper } from './documents.ts';
import { type Contents, keep, keepContent, pageOf, recordsOf } from './records.ts';

/** The demo company's organization in the CRM. */
export const DEMO_CRM = 'marlow-finch';

const daysAgo = (days: number) => fromNow(-days * DAY_MS).slice(0, 10);

type Sold = [number: string, days: number, pounds: number, line: string];
type DemoClient = {
  kind?: 'business';
  emails: string[];
  years: number;
  by?: string;
  invoices?: [...Sold, state: Contents['invoice']['state'], paidPounds?: number][];
  quotes?: [...Sold, state: Contents['quote']['state'], invoiced?: true][];
  jobs?: [title: string, stage: string, open?: true][];
  visits?: [title: string, inDays: number, status?: 'no_show'][];
  documents?: [title: string, ...lines: string[]][];
  /** What Sibbo remembers: plain facts, and what is or was to be sorted out. */
  memories?: [text: string, status?: 'open' | 'sorted'][];
  phone?: string;
  type?: ClientType;
  notes?: [daysAgo: number, body: string][];
  tasks?: [title: string, inDays: number, whose: string][];
};

const CLIENTS: Readonly<Record<string, DemoClient>> = {
  'Oakfield School': {
    kind: 'business',
    emails: ['caretaker@oakfield.example', 'office@oakfield.example'],
    years: 6,
    by: 'Priya Nair',
    invoices: [
      ['INV-2231', 12, 2480, 'Boiler house, quarterly service', 'awaiting'],
      ['INV-2187', 74, 6350, 'Two new radiators in the gym', 'paid'],
      ['INV-2102', 160, 2480, 'Boiler house, quarterly service', 'paid'],
      ['INV-2044', 251, 2480, 'Boiler house, quarterly service', 'paid'],
      ['INV-1980', 340, 1890, 'Leak under the kitchen', 'paid'],
      ['INV-1902', 480, 2310, 'Boiler house, quarterly service', 'paid'],
    ],
    quotes: [
      ['Q-318', 9, 18_400, 'New boiler for the main building', 'sent'],
      ['Q-290', 90, 6350, 'Two new radiators in the gym', 'accepted', true],
    ],
    jobs: [
      ['Holiday maintenance', 'Planned', true],
      ['Radiators in the gym', 'Done'],
    ],
    visits: [
      ['Quarterly service', -12],
      ['Look at the boiler house', 6],
    ],
    documents: [
      ['Service agreement', 'Four visits a year, in the holidays', 'No extra charge for calls at night'],
      ['Plan of the boiler house', 'The main valve is behind the door'],
    ],
    phone: '+44 117 496 0321',
    type: 'top',
    notes: [
      [12, 'The caretaker wants the quarterly service in the holidays from now on.'],
      [74, 'Both radiators in the gym are in. Warranty until next winter.'],
    ],
    tasks: [
      ['Order the pump for the boiler house', 0, 'Nora Finch'],
      ['Ask the office for the new keys', 5, 'Ben Marlow'],
    ],
    memories: [
      ['The caretaker wants a call before anybody comes.'],
      ['The pump in the boiler house was loud at the last service.', 'open'],
    ],
  },
  'Café Linden': {
    kind: 'business',
    emails: ['rosa@cafelinden.example', 'mateo@cafelinden.example'],
    years: 3,
    by: 'Ben Marlow',
    invoices: [
      ['INV-2240', 5, 340, 'Dishwasher connection', 'awaiting'],
      ['INV-2166', 96, 1120, 'Hot water for the bar', 'paid'],
    ],
    quotes: [['Q-321', 3, 2950, 'Underfloor heating in the winter garden', 'sent']],
    visits: [['Measure the winter garden', -4]],
    documents: [['Floor plan', 'Winter garden: 34 square metres']],
    memories: [['They pay late in winter, and always pay.'], ['The dishwasher had no hot water.', 'sorted']],
  },
  'Voss & Partner': {
    kind: 'business',
    emails: ['h.voss@vosspartner.example'],
    years: 2,
    by: 'Tomas Reyes',
    invoices: [
      ['INV-2198', 61, 1460, 'Radiators on the second floor', 'overdue'],
      ['INV-2120', 143, 620, 'Thermostats', 'partial', 300],
    ],
    type: 'troublemaker',
    notes: [[20, 'Nobody was in when we came to bleed the radiators.']],
    jobs: [['Second floor', 'Waiting for parts', true]],
    visits: [['Bleed the radiators', -20, 'no_show']],
  },
  'Helen Ashworth': {
    emails: ['helen.ashworth@mail.example'],
    years: 4,
    by: 'Nora Finch',
    invoices: [
      ['INV-2215', 33, 185, 'Boiler service', 'overdue'],
      ['INV-1934', 398, 175, 'Boiler service', 'paid'],
    ],
    quotes: [['Q-322', 2, 3200, 'New condensing boiler', 'sent']],
    visits: [['Boiler service', -33]],
    phone: '+44 7700 900 142',
    tasks: [['Call Helen about the condensing boiler', 1, 'Nora Finch']],
  },
  'David Okafor': { emails: ['david.okafor@mail.example'], years: 1 },
  'Martin Grey': {
    emails: ['martin.grey@mail.example'],
    years: 5,
    invoices: [['INV-2009', 290, 95, 'Tap in the kitchen', 'void']],
  },
  // Two who share an address: a person has to say who it is.
  'Clara Moreau': { emails: ['clara.moreau@mail.example'], years: 2 },
  'Moreau Dental Practice': { kind: 'business', emails: ['clara.moreau@mail.example'], years: 2 },
  'Peter Lang': { emails: ['peter.lang@mail.example'], years: 1 },
  'Ines Silva': { emails: ['ines.silva@mail.example'], years: 1 },
};

/** Of the CRM's own Halvo Qimo, which Halvo Varno can join. */
const PROFILE: Contents['qimo']['profile'] = {
  businessName: MARLOW_FINCH,
  whatWeDo: 'We install, service and repair boilers and heating for homes, schools and small businesses.',
  customers: 'Homeowners, landlords, two schools and a few cafés and practices nearby.',
  goals: 'Answer every “no heating” within the hour, and sell more service agreements.',
  strengths: 'The same engineer comes back, and we keep to the time we give.',
  challenges: 'Winter: everybody calls on the same cold morning.',
  teamSize: 6,
  region: 'Bristol and the villages around it',
  updatedAt: fromNow(-30 * DAY_MS),
  updatedBy: 'Nora Finch',
};

export const lacksDemoClients = (): boolean =>
  onLoopback() &&
  get(sql`select 1 from organizations where name = ${MARLOW_FINCH}`) !== undefined &&
  recordsOf('company', DEMO_CRM).length === 0;

export function writeDemoClients(): void {
  const { organizationId } = demoTeam(MARLOW_FINCH);
  const named = all<{ id: string; name: string }>(
    sql`select distinct clientId as id, clientName as name from tickets
        where organizationId = ${organizationId} and clientId is not null`,
  );
  const company = DEMO_CRM;
  keep('company', { name: MARLOW_FINCH, quoteWord: 'Quote' }, { company, id: company });
  keep(
    'company',
    { name: CAFE_LINDEN, quoteWord: 'Estimate' },
    { company: 'cafe-linden', id: 'cafe-linden' },
  );
  keep('qimo', { enabled: true, joined: false, profile: PROFILE }, { company });
  const people = all<{ userId: string; label: string }>(
    sql`select users.id as userId, users.email as label
        from seatsElsewhere join users on users.email = seatsElsewhere.email
        where product = 'halvocrm' and orgId = ${company}`,
  );
  for (const person of people) {
    keep('calendar', { ...person, provider: 'google', status: 'ok' }, { company });
    keep('calendar', { ...person, provider: 'zoom', status: 'attention' }, { company });
  }
  for (const [name, client] of Object.entries(CLIENTS)) {
    const known = named.find((one) => one.name === name);
    const clientId = writeClient(name, client, { company, ...(known && { id: known.id }) });
    if (known) {
      const clientUrl = pageOf('client', { id: clientId });
      update('tickets', { clientUrl }, sql`organizationId = ${organizationId} and clientId = ${clientId}`);
    }
  }
}

function writeClient(name: string, client: DemoClient, place: { company: string; id?: string }): string {
  const { kind = 'person', emails, years, by = null, phone = null, type = null } = client;
  const { invoices = [], quotes = [], jobs = [], visits = [] } = client;
  const lastActivityAt = fromNow(-Math.min(...invoices.map(([, days]) => days), 40) * DAY_MS);
  const about: Contents['client'] = {
    name,
    kind,
    emails,
    since: daysAgo(years * 365 + 40),
    lastActivityAt,
    lookedAfterBy: by,
    phone,
    type,
  };
  const clientId = keep('client', about, place);
  const within = { company: place.company, clientId };
  const sold = ([number, days, pounds, line]: readonly [string, number, number, string, ...unknown[]]) => ({
    number,
    lines: [line],
    totalMinor: pounds * 100,
    currency: 'GBP',
    issuedOn: daysAgo(days),
  });
  for (const invoice of invoices) {
    const [number, days, pounds, , state, paid = state === 'paid' ? pounds : 0] = invoice;
    keep('invoice', { ...sold(invoice), state, paidMinor: paid * 100 }, within);
    if (paid === 0) continue;
    const payment = { receivedOn: daysAgo(Math.max(0, days - 9)), amountMinor: paid * 100, currency: 'GBP' };
    keep('payment', { ...payment, invoiceNumber: number, voided: false }, within);
  }
  for (const quote of quotes) {
    const [, days, , , state, invoiced = false] = quote;
    const sent = { ticketId: null, mailboxId: null, to: emails[0] ?? null, answer: null };
    const validUntil = state === 'sent' ? daysAgo(days - 30) : null;
    keep('quote', { ...sold(quote), state, invoiced, validUntil, key: newKey(), ...sent }, within);
  }
  for (const [text, status = null] of client.memories ?? []) {
    const kind = status === null ? 'fact' : 'issue';
    const source = status === null ? 'remembered' : 'noticed';
    const told = { kind, text, source, status, pinned: false, at: lastActivityAt, byUserId: '' } as const;
    keep('memory', told, within);
  }
  for (const [days, body] of client.notes ?? []) keep('note', { body, at: fromNow(-days * DAY_MS) }, within);
  for (const [title, inDays, whose] of client.tasks ?? []) {
    const dueOn = daysAgo(-inDays);
    const task = { title, notes: null, dueOn, done: false, assignee: userNamed(whose), steps: [] };
    keep('task', task, within);
  }
  for (const [title, stage, open = false] of jobs) keep('job', { title, stage, open }, within);
  for (const [title, inDays, status = inDays < 0 ? 'came' : 'planned'] of visits) {
    const at = `${fromNow(inDays * DAY_MS).slice(0, 10)}T10:00:00.000Z`;
    keep('appointment', { title, at, status, userId: userNamed(by) }, within);
  }
  return clientId;
}

const userNamed = (name: string | null) =>
  get<{ id: string }>(sql`select id from users where displayName = ${name} limit 1`)?.id ?? null;

export async function writeDemoDocuments(): Promise<void> {
  const clients = recordsOf('client', DEMO_CRM);
  const papers = clients.flatMap(({ id: clientId, name }) =>
    (CLIENTS[name]?.documents ?? []).map(async ([title, ...lines]) => {
      const content = await paper(title, [name, ...lines]);
      const id = crypto.randomUUID();
      await keepContent(id, content);
      const about = { title, fileName: `${title}.pdf`, size: content.length };
      const document = { ...about, from: null, text: lines.join('\n') };
      write(() => keep('document', document, { id, company: DEMO_CRM, clientId }));
    }),
  );
  await Promise.all(papers);
}
