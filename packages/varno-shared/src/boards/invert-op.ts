/** What takes a change back. */
import type { BoardItem, BoardOp, ItemPatch } from '../records/boards.ts';
import { maxOpIds } from '../vocabulary/boards.ts';
import type { BoardContent } from './apply-op.ts';
import { sortPages } from './items.ts';

/**
 * `content` is the board before the change and `changed` what it changed. Empty when there is nothing to take back,
 * null when it cannot be.
 */
export function inverseOf(
  op: BoardOp,
  { items, pages }: BoardContent,
  changed: readonly BoardItem[],
): BoardOp[] | null {
  const ids = changed.map(({ id }) => id);
  switch (op.type) {
    case 'add':
      return ids.length > 0 ? [{ type: 'delete', ids: [op.item.id] }] : [];
    case 'update': {
      const before = items.get(op.id);
      if (!before) return null;
      const [now] = changed;
      // Taking back one's own words takes nobody else's.
      const over = op.patch.data?.text !== undefined && now && 'text' in now.data ? now.data.text : undefined;
      return [
        {
          type: 'update',
          id: op.id,
          patch: valuesBefore(before, op.patch),
          ...(over !== undefined && { over }),
        },
      ];
    }
    case 'delete':
      return inParts(ids).map((ids) => ({ type: 'restore', ids }));
    case 'restore':
      return inParts(ids).map((ids) => ({ type: 'delete', ids }));
    case 'move':
      return [{ type: 'move', ids: op.ids, dx: -op.dx, dy: -op.dy }];
    case 'group':
    case 'ungroup':
      return ids.map((id) => ({ type: 'update', id, patch: { groupId: items.get(id)?.groupId ?? null } }));
    case 'vote':
      return ids.length > 0 ? [{ type: 'vote', id: op.id, delta: op.delta === 1 ? -1 : 1 }] : [];
    case 'page_add':
      return [{ type: 'page_delete', id: op.page.id }];
    case 'page_rename': {
      const page = pages.find(({ id }) => id === op.id);
      return page ? [{ type: 'page_rename', id: op.id, title: page.title }] : null;
    }
    case 'page_move': {
      const position = sortPages(pages).findIndex(({ id }) => id === op.id);
      return position >= 0 ? [{ type: 'page_move', id: op.id, position }] : null;
    }
    case 'page_delete':
      return null;
    default:
      throw op satisfies never;
  }
}

function valuesBefore(item: BoardItem, patch: ItemPatch): ItemPatch {
  const { data, ...place } = patch;
  const valuesOf = (record: object, members: object) =>
    Object.fromEntries(
      Object.keys(members).map((name) => [name, (record as Record<string, unknown>)[name] ?? null]),
    );
  return { ...valuesOf(item, place), ...(data && { data: valuesOf(item.data, data) }) };
}

/** One change names so many items at most, and a frame takes any number with it. */
function inParts(ids: readonly string[]): string[][] {
  const parts: string[][] = [];
  for (let start = 0; start < ids.length; start += maxOpIds) parts.push(ids.slice(start, start + maxOpIds));
  return parts;
}
