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
  /** The conversation that gets it as a PDF in the end. */
  finishTo?: string | undefined;
  /** The request that makes it: one that comes again makes no second board. */
  madeBy?: string | undefined;
  /** The assistant laid it out from a chat. */
  fromChat?: boolean;
  /** Or from the summary of a meeting. */
  fromMeeting?: boolean;
  /** It is made up, as there is no AI engine: nobody else ever sees it. */
  sample?: boolean;
  /** The membership of the person who asked for it: until they approve the board, nobody else sees it. */
  draftOf?: string;
  pages: readonly { title: string; items: (place: { pageId: string; createdBy: string }) => BoardItem[] }[];
};

/** Answers the new board's id. */
export function makeBoard({ id = randomUUID(), hostId, pages, ...board }: NewBoard): string {
  return write(() => {
    insert('boards', { id, ...board, createdAt: now(), updatedAt: now() });
    const createdBy = addPerson(id, hostId, 'host');
    const made = pages.map((page, position) => ({ id: randomUUID(), title: page.title, position }));
    keepPages(id, made);
    made.forEach(({ id: pageId }, index) => {
      for (const item of pages[index]?.items({ pageId, createdBy }) ?? []) keepItem(id, item);
    });
    return id;
  });
}
