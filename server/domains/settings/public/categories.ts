/** The organization's own labels for its tickets. Their list, with its counts, is the tickets' area's to answer. */
import { randomUUID } from 'node:crypto';
import { put, withId } from '#server/core/attempts.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { Category } from '#shared/records/tickets.ts';
import { categoryChangeRule, type NewCategory, newCategoryRule } from '#shared/rules/categories.ts';
import { freePlace, placeAtEnd } from '../places.ts';

/**
 * `collate nocase` also governs the unique pair, so the table itself refuses `payroll` beside
 * `Payroll` in one organization. Other organizations are free to use the name.
 */
export const categoryTables = {
  categories: `
  create table categories (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    name text not null collate nocase,
    color text not null,
    position integer not null,
    unique (organizationId, name)
  ) strict;`,
};

const table = sql`categories`;
/**
 * Given to `sees`, it looks the id up within the member's organization. The handlers get the
 * record that was found, so they can change it by id alone.
 */
const category = recordOf(table, ofOrganization);

export const categoryRoutes = [
  route('POST', '/categories', { can: 'varno.manage', body: newCategoryRule }, ({ member, body }) =>
    write((): Category => {
      const { organizationId } = member;
      const category = withId(member, body);
      // Its own id is excepted: a request that comes again with the same id must not trip over the
      // name it saved the first time.
      needFreeName(organizationId, category.name, category.id);
      put('categories', category, { organizationId, position: placeAtEnd(table, organizationId) });
      emit({ organizationId }, { type: 'settings' });
      // No ticket can be in a category that is only just made.
      return { ...category, openCount: 0 };
    }),
  ),
  route(
    'PATCH',
    '/categories/:category',
    { can: 'varno.manage', sees: { category }, body: categoryChangeRule },
    ({ member: { organizationId }, category: { id }, body }) =>
      write(() => {
        // A change of only the colour or the place needs no look at the names.
        if (body.name) needFreeName(organizationId, body.name, id);
        // Has to come before the update, since it reads the old place from the table. Moving from
        // 2 to 0, the one at 0 gets 2, and then this one gets 0.
        freePlace(table, organizationId, id, body.position);
        update('categories', body, sql`id = ${id}`);
        emit({ organizationId }, { type: 'settings' });
      }),
  ),
  route(
    'DELETE',
    '/categories/:category',
    { can: 'varno.manage', sees: { category } },
    ({ member, category }) =>
      write(() => {
        // The gap in the positions stays until the next category is added, which closes it. The
        // order is right all the same.
        run(sql`delete from categories where id = ${category.id}`);
        emit({ organizationId: member.organizationId }, { type: 'settings' });
      }),
  ),
];

/** Part of a write. */
export function addCategory(organizationId: string, category: Pick<NewCategory, 'name' | 'color'>): string {
  // The name is not looked up first, so a taken one fails on the table's unique pair. Telling open
  // pages is left to the caller.
  const id = randomUUID();
  insert('categories', { id, organizationId, ...category, position: placeAtEnd(table, organizationId) });
  return id;
}

export function categoriesOf(organizationId: string): Pick<Category, 'id' | 'name'>[] {
  return all(sql`select id, name from categories where organizationId = ${organizationId} order by position`);
}

/**
 * Compares as the column does, without regard to capitals. `is not` also holds against null, where
 * `<>` would match no row at all.
 */
function needFreeName(organizationId: string, name: string, exceptId?: string): void {
  const taken = get(
    sql`select id from categories
        where organizationId = ${organizationId} and name = ${name} and id is not ${exceptId}`,
  );
  if (taken) throw new Refusal(422, 'taken', `There is a category called “${name}” already.`, ['name']);
}
