/** The organization's own labels for its tickets. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { Category } from '#shared/records/tickets.ts';
import { categoryChangeRule, type NewCategory, newCategoryRule } from '#shared/rules/categories.ts';
import { freePlace, placeAtEnd } from '../places.ts';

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

export const categoryRoutes = [
  route('GET', '/categories', {}, ({ member }) => ({ data: categoriesFor(member) })),
  route('POST', '/categories', { can: 'varno.manage', body: newCategoryRule }, ({ member, body }) =>
    write((): Category => {
      const { organizationId } = member;
      needFreeName(organizationId, body.name);
      emit({ organizationId }, { type: 'settings' });
      return { id: addCategory(organizationId, body), ...body, openCount: 0 };
    }),
  ),
  route(
    'PATCH',
    '/categories/:id',
    { can: 'varno.manage', body: categoryChangeRule },
    ({ member: { organizationId }, path: { id }, body }) =>
      write(() => {
        const category = sql`id = ${id} and organizationId = ${organizationId}`;
        if (!get(sql`select id from categories where ${category}`)) throw notFound();
        if (body.name) needFreeName(organizationId, body.name, id);
        freePlace(table, organizationId, id, body.position);
        update('categories', body, category);
        emit({ organizationId }, { type: 'settings' });
      }),
  ),
  route('DELETE', '/categories/:id', { can: 'varno.manage' }, ({ member: { organizationId }, path }) =>
    write(() => {
      const removed = run(
        sql`delete from categories where id = ${path.id} and organizationId = ${organizationId}`,
      );
      if (!removed) throw notFound();
      emit({ organizationId }, { type: 'settings' });
    }),
  ),
];

/** Part of a write. */
export function addCategory(organizationId: string, category: NewCategory): string {
  const id = randomUUID();
  insert('categories', { id, organizationId, ...category, position: placeAtEnd(table, organizationId) });
  return id;
}

export function categoriesFor(member: Member): Category[] {
  const open = sql`select categoryId, count(*) as openCount from tickets
      where ${visibleTickets(member)} and inboxView in ('needs_reply', 'waiting', 'snoozed') group by categoryId`;
  return all<Category>(
    sql`select id, name, color, coalesce(openCount, 0) as openCount
        from categories left join (${open}) on categoryId = id
        where organizationId = ${member.organizationId} order by position`,
  );
}

function needFreeName(organizationId: string, name: string, exceptId?: string): void {
  const taken = get(
    sql`select id from categories
        where organizationId = ${organizationId} and name = ${name} and id is not ${exceptId}`,
  );
  if (taken) throw new Refusal(422, 'taken', `There is a category called “${name}” already.`, ['name']);
}
