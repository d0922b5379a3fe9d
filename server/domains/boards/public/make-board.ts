import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { BoardFormat } from '#shared/vocabulary/boards.ts';
import { keepItem, keepPages } from '../changes.ts';
import { addPerson } from '../people.ts';

export type NewBoard = {
  id?: string;
  organizationId: string;
  title: string;
  format: BoardFormat;
  /** The membership of the person who begins it, and is its host. */
  hostId: string;
  pages: readonly { title: string; items: (place: { pageId: string; createdBy: string }) => BoardItem[] }[];
};

/** Answers the new board's id. */
export function makeBoard({
  id = randomUUID(),
  organizationId,
  title,
  format,
  hostId,
  pages,
}: NewBoard): string {
  return write(() => {
    insert('boards', { id, organizationId, title, format, createdAt: now(), updatedAt: now() });
    const createdBy = addPerson(id, hostId, 'host');
    const made = pages.map((page, position) => ({ id: randomUUID(), title: page.title, position }));
    keepPages(id, made);
    made.forEach(({ id: pageId }, index) => {
      for (const item of pages[index]?.items({ pageId, createdBy }) ?? []) keepItem(id, item);
    });
    return id;
  });
}
