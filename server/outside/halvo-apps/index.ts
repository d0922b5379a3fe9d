/**
 * Stands in for the maker's other apps, as far as this one meets them: who runs which companies there or works in them, and what
 * their customers report (reports.ts).
 */
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { isAddressProved } from '#server/outside/halvo-account/addresses.ts';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import type { ElsewhereApp } from '#shared/records/team.ts';
import { reportRoutes, reportTables } from './reports.ts';

const COMPANIES: Readonly<Record<string, readonly CompanyElsewhere[]>> = {
  'sam.carter@mail.example': [
    {
      product: 'halvobookkeeping',
      orgId: 'carter-gardens',
      name: 'Carter Gardens',
      productName: 'Halvo Bookkeeping',
      address: '4 Orchard Lane\nBath BA1 2QP\nUnited Kingdom',
      // People write there what they like.
      phone: 'ask for Sam',
      email: 'hello@carter-gardens.example',
      website: 'carter-gardens.example',
      timezone: 'Europe/London',
    },
  ],
};

type App = Pick<ElsewhereApp, 'app' | 'canRemove'>;

const APPS: Readonly<Record<string, App>> = {
  halvocrm: { app: 'Halvo CRM', canRemove: true },
  halvobookkeeping: { app: 'Halvo Bookkeeping', canRemove: true },
  quillmoor: { app: 'Quillmoor', canRemove: false },
};

type Seat = {
  product: string;
  orgId: string;
  orgName: string;
  email: string;
  role: 'owner' | 'admin' | 'staff';
};

const inCrm = { product: 'halvocrm', orgId: 'marlow-finch', orgName: 'Marlow & Finch' };
const inBooks = { product: 'halvobookkeeping', orgId: 'mf-books', orgName: 'M&F Books' };

const SEATS: readonly Seat[] = [
  { ...inCrm, email: 'nora@marlowfinch.example', role: 'owner' },
  { ...inCrm, email: 'ben@marlowfinch.example', role: 'staff' },
  { ...inCrm, email: 'jonas@marlowfinch.example', role: 'staff' },
  {
    product: 'halvocrm',
    orgId: 'cafe-linden',
    orgName: 'Café Linden',
    email: 'rosa@cafelinden.example',
    role: 'owner',
  },
  { ...inBooks, email: 'ella@sorensen.example', role: 'owner' },
  { ...inBooks, email: 'ben@marlowfinch.example', role: 'staff' },
  { product: 'quillmoor', orgId: 'finch', orgName: 'Finch', email: 'ben@marlowfinch.example', role: 'staff' },
];

export const domain: Domain = {
  name: 'halvo-apps',
  notExported: ['seatsElsewhere', 'standInReports', 'standInReportMessages'],
  tables: {
    'who works in the other apps': `
    create table seatsElsewhere (
      product text not null,
      orgId text not null,
      orgName text,
      email text not null,
      role text not null,
      primary key (product, orgId, email)
    ) strict, without rowid;`,
    ...reportTables,
  },
  routes: reportRoutes,
  demo: () => {
    for (const seat of SEATS) insert('seatsElsewhere', seat);
  },
};

const emailOf = (userId: string) =>
  get<{ email: string }>(sql`select email from users where id = ${userId}`)?.email ?? '';

/** Or whoever made an account with somebody's address would be them in all apps. */
const provedEmailOf = (userId: string) => (isAddressProved(userId) ? emailOf(userId) : '');

/** By their address, which is the same in all of them. */
export const companiesOf = (userId: string): readonly CompanyElsewhere[] =>
  COMPANIES[provedEmailOf(userId)] ?? [];

/** Where the person is at work besides here. */
export function appsOf(userId: string): Omit<ElsewhereApp, 'pending'>[] {
  const seats = all<Seat>(
    sql`select * from seatsElsewhere where email = ${emailOf(userId)} order by product, orgId`,
  );
  return seats.flatMap(({ product, orgId, orgName }) => {
    const app = APPS[product];
    return app ? [{ product, orgId, orgName, ...app }] : [];
  });
}

type Role = Seat['role'];

/** What the person may do in one of them; null when they are not there. */
export const roleAt = (product: string, orgId: string, userId: string): Role | null =>
  get<Pick<Seat, 'role'>>(
    sql`select role from seatsElsewhere
        where product = ${product} and orgId = ${orgId} and email = ${provedEmailOf(userId)}`,
  )?.role ?? null;

/** Part of a write. */
export const giveSeat = (seat: Seat): void => insert('seatsElsewhere', seat);

type Removal = { product: string; orgId: string; userId: string; byId: string };

/** Takes somebody out, if whoever asks may do that there. Answers why not, or null. */
export async function removeFromApp({ product, orgId, userId, byId }: Removal): Promise<string | null> {
  const there = sql`product = ${product} and orgId = ${orgId}`;
  const roleOf = (email: string) =>
    get<Pick<Seat, 'role'>>(sql`select role from seatsElsewhere where ${there} and email = ${email}`)?.role;
  const [theirs, asking] = [roleOf(emailOf(userId)), roleOf(provedEmailOf(byId))];
  if (asking !== 'owner' && asking !== 'admin') return 'not_admin';
  if (theirs === 'owner') {
    if (asking !== 'owner') return 'owner_only';
    const owners = all(sql`select 1 from seatsElsewhere where ${there} and role = 'owner'`);
    if (owners.length === 1) return 'last_owner';
  }
  write(() => run(sql`delete from seatsElsewhere where ${there} and email = ${emailOf(userId)}`));
  return null;
}
