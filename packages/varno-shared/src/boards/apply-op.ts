/**
 * What a change does to a board, and whether the person may make it. Pages apply it before they send it, the server
 * before it keeps it, and everyone else's pages once they hear of it.
 */
import type { BoardItem, BoardOp, BoardPageInfo, ItemPatch } from '../records/boards.ts';
import { bothTexts } from '../texts/both-texts.ts';
import type { BoardRole } from '../vocabulary/boards.ts';
import { normalizeItemFormat, sortPages, validateChanged, validateItem } from './items.ts';
import { BoardRuleError } from './rule-error.ts';

/** `items` needs to hold only what the change names, with the members of the frames among it. */
export type BoardContent = {
  /**
   * Holds deleted items too: `restore` needs them, and `add` recognises an id by them that was
   * used before.
   */
  items: ReadonlyMap<string, BoardItem>;
  /**
   * May come in any order; where the order matters, they are sorted first.
   */
  pages: readonly BoardPageInfo[];
};

/**
 * `personId` becomes the author of what is added and the key under which votes are counted. The
 * two vote numbers matter only when a vote is given.
 */
export type BoardActor = {
  personId: string;
  role: BoardRole;
  votesPerPerson: number;
  /** On notes that are not deleted. */
  votesUsed: number;
  /** The server has made this change already: it is not judged again. */
  isAccepted?: boolean;
};

/** `pages` is null when they stay as they are. Nothing at all means that the change changed nothing. */
export type OpResult = { items: BoardItem[]; pages: BoardPageInfo[] | null };

/**
 * Judges the role first, then works out the changed items or pages as copies; `content` itself
 * stays untouched, and the caller lays the result over it by id. A refusal is a thrown
 * BoardRuleError, so a change happens as a whole or not at all.
 */
export function applyBoardOp(content: BoardContent, op: BoardOp, actor: BoardActor): OpResult {
  // An accepted change skips this check, but not the lookups below: an item that is absent here
  // still throws.
  if (!actor.isAccepted) refuseByRole(content, op, actor);
  switch (op.type) {
    case 'add':
      return items(add(content, op.item, actor));
    case 'update':
      return items([update(content, op, actor)]);
    case 'delete': {
      // One id that is absent or already deleted refuses the whole change, unlike in `move`.
      const found = op.ids.map((id) => itemAt(content, id));
      return items(withMembers(content, found).map((item) => ({ ...item, deleted: true })));
    }
    case 'restore': {
      // Reads the map directly, since `itemAt` would refuse just the deleted items wanted here.
      // Members of a frame do not come back with it; they have to be named.
      const found = op.ids.map((id) => content.items.get(id) ?? missingItem());
      return items(
        unique(found.filter(({ deleted }) => deleted)).map((item) => ({ ...item, deleted: false })),
      );
    }
    case 'move': {
      // A whole column may come along, and somebody have deleted a note of it just now: the others move.
      const found = op.ids
        .map((id) => content.items.get(id) ?? missingItem())
        .filter(({ deleted }) => !deleted);
      // An unknown id has thrown already; this is for when every named item is deleted.
      if (found.length === 0) missingItem();
      return items(
        withMembers(content, found).map((item) => ({ ...item, x: item.x + op.dx, y: item.y + op.dy })),
      );
    }
    case 'group':
      return items(group(content, op.frameId, op.ids));
    case 'ungroup':
      return items(
        unique(op.ids.map((id) => itemAt(content, id))).map((item) => ({ ...item, groupId: null })),
      );
    case 'vote':
      return items(vote(content, op.id, op.delta, actor));
    case 'page_add':
      return { items: [], pages: addPage(content.pages, op.page) };
    case 'page_rename': {
      needPage(content, op.id);
      const renamed = content.pages.map((page) => (page.id === op.id ? { ...page, title: op.title } : page));
      return { items: [], pages: renamed };
    }
    case 'page_move':
      return { items: [], pages: movePage(content, op.id, op.position) };
    case 'page_delete':
      return deletePage(content, op.id);
    default:
      // Makes the type check fail as soon as a kind of change has no case here.
      throw op satisfies never;
  }
}

const items = (changed: BoardItem[]): OpResult => ({ items: changed, pages: null });

const forbidden = () => new BoardRuleError('forbidden', 'You cannot do that on this board.');
const illegal = (message: string) => new BoardRuleError('illegal', message);

/**
 * Typed as `never`, so it can stand after `??` or in a conditional without widening the type of
 * the item.
 */
function missingItem(): never {
  throw new BoardRuleError('missing', 'That item is not on the board.');
}

function itemAt({ items }: BoardContent, id: string): BoardItem {
  const item = items.get(id);
  return item && !item.deleted ? item : missingItem();
}

function needPage({ pages }: BoardContent, id: string): void {
  if (!pages.some((page) => page.id === id)) {
    throw new BoardRuleError('missing', 'That page is not on the board.');
  }
}

/** What a person of the role `notes` may change of their own notes. */
const NOTE_MEMBERS = ['text', 'colour', 'fmt'];
/** What decides who sees the numbers of a card, or where they come from. */
const HOSTS_REPORT_MEMBERS = ['visibility', 'fileId', 'source', 'layout'];

function refuseByRole(content: BoardContent, op: BoardOp, { role, personId }: BoardActor): void {
  if (role === 'viewer') throw forbidden();
  // Viewers are out by now, so everybody else may vote; the number of votes is judged later, in
  // `vote`.
  if (op.type === 'vote' || role === 'host') return;
  if (op.type.startsWith('page_')) throw forbidden();
  if (role === 'editor') {
    // For editors only updates of a report need a closer look. The lookup throws by itself if the
    // item is gone.
    if (op.type !== 'update' || itemAt(content, op.id).kind !== 'report') return;
    // The mere presence of a member counts, even if its value would stay the same. A patch without
    // `data` passes.
    if (HOSTS_REPORT_MEMBERS.some((member) => member in (op.patch.data ?? {}))) throw forbidden();
    return;
  }
  const isOwnNote = ({ kind, createdBy }: BoardItem) => kind === 'note' && createdBy === personId;
  // Whatever is not listed, such as `move` or `restore`, is refused. For an update every member of
  // the patch counts: `{ x: 5 }` fails even on an own note.
  const isAllowed =
    (op.type === 'add' && isOwnNote(op.item)) ||
    (op.type === 'delete' && op.ids.every((id) => isOwnNote(itemAt(content, id)))) ||
    (op.type === 'update' &&
      isOwnNote(itemAt(content, op.id)) &&
      Object.keys(op.patch).every((member) => member === 'data') &&
      Object.keys(op.patch.data ?? {}).every((member) => NOTE_MEMBERS.includes(member)));
  if (!isAllowed) throw forbidden();
}

function add(content: BoardContent, item: BoardItem, { personId, isAccepted }: BoardActor): BoardItem[] {
  if (item.deleted) throw illegal('A new item is not deleted.');
  // It came twice.
  if (content.items.has(item.id)) return [];
  needPage(content, item.pageId);
  // Taken as it came, since author and votes in it are those the server settled on.
  if (isAccepted) return [item];
  const data = normalizeItemFormat(item.kind, item.data);
  // A new note starts without votes, whatever was sent; the author is replaced below for the same
  // reason.
  const own = item.kind === 'note' ? { ...data, votes: {} } : data;
  return [validateItem({ ...item, data: own, createdBy: personId })];
}

type Update = Extract<BoardOp, { type: 'update' }>;

function update(content: BoardContent, { id, patch, over }: Update, { isAccepted }: BoardActor): BoardItem {
  const item = itemAt(content, id);
  const { data, ...place } = patch;
  // Leaving a frame without changing the page needs no check, so a `groupId` of null alone does
  // not lead here.
  if (patch.pageId !== undefined || patch.groupId) refusePlace(content, item, patch);
  const changed = { ...item, ...place };
  // Of a card with numbers the server tells all that the reader gets.
  if (data && isAccepted && item.kind === 'report') changed.data = data as never;
  else if (data) {
    // Merged member by member at the top level only: a sent `fmt` replaces the old one whole, and
    // what is not sent stays.
    const merged = { ...item.data, ...data };
    // Votes change by voting alone.
    if (item.kind === 'note') Object.assign(merged, { votes: item.data.votes });
    // With `over` given, the sent text does not simply replace the one on the board: `bothTexts`
    // gets both of them and `over`.
    if (over !== undefined && 'text' in item.data && typeof data.text === 'string') {
      Object.assign(merged, { text: bothTexts(over, item.data.text, data.text) });
    }
    changed.data = normalizeItemFormat(item.kind, merged) as never;
  }
  return isAccepted ? changed : validateChanged(item, changed);
}

function refusePlace(content: BoardContent, item: BoardItem, patch: ItemPatch): void {
  if (patch.pageId !== undefined) needPage(content, patch.pageId);
  // Judges the place as it will be after the change. An item in a frame that only gets a new
  // `pageId` keeps its old frame, which is on another page then, and is refused; with `groupId:
  // null` beside it, it passes.
  const pageId = patch.pageId ?? item.pageId;
  const frameId = patch.groupId === undefined ? item.groupId : patch.groupId;
  // Members do not change page along with their frame, so they would be left on a page where it no
  // longer is.
  if (item.kind === 'frame' && pageId !== item.pageId && membersOf(content, new Set([item.id])).length > 0) {
    throw illegal("Take the frame's items out first.");
  }
  if (frameId === null) return;
  const frame = itemAt(content, frameId);
  if (frame.kind !== 'frame' || frame.pageId !== pageId || frame.id === item.id) throw otherPage();
}

const otherPage = () => illegal('Items can only be grouped into a frame on their own page.');

/** What lies in these frames and is not deleted. */
function membersOf({ items }: BoardContent, frameIds: ReadonlySet<string>): BoardItem[] {
  const members: BoardItem[] = [];
  if (frameIds.size === 0) return members;
  for (const item of items.values()) {
    // Goes one level deep: what lies in a frame that is itself a member is not collected.
    if (item.groupId && !item.deleted && frameIds.has(item.groupId) && item.id !== item.groupId) {
      members.push(item);
    }
  }
  return members;
}

/** The items, and after them what lies in the frames among them; each once. */
function withMembers(content: BoardContent, found: readonly BoardItem[]): BoardItem[] {
  const frames = found.filter(({ kind }) => kind === 'frame').map(({ id }) => id);
  return unique([...found, ...membersOf(content, new Set(frames))]);
}

/**
 * Compares objects, not ids. It works on items straight from the map and has to run before they
 * are copied, or a doubled item would stay doubled.
 */
const unique = (items: readonly BoardItem[]): BoardItem[] => [...new Set(items)];

function group(content: BoardContent, frameId: string, ids: readonly string[]): BoardItem[] {
  const frame = itemAt(content, frameId);
  if (frame.kind !== 'frame') throw illegal('Items can only be grouped into a frame.');
  // The frame itself may be among the ids, as when a whole selection is grouped, and is left out.
  // An item from another frame simply changes over.
  const found = unique(ids.filter((id) => id !== frameId).map((id) => itemAt(content, id)));
  if (found.some(({ pageId }) => pageId !== frame.pageId)) throw otherPage();
  return found.map((item) => ({ ...item, groupId: frameId }));
}

function vote(content: BoardContent, id: string, delta: 1 | -1, actor: BoardActor): BoardItem[] {
  const note = itemAt(content, id);
  if (note.kind !== 'note') throw illegal('You can only vote on a note.');
  // Takes the person's own count out of the tally, 0 if there is none, so it can be put back
  // changed.
  const { [actor.personId]: own = 0, ...others } = note.data.votes;
  // Nothing to take back: no change rather than a refusal.
  if (delta === -1 && own === 0) return [];
  // With 3 votes each, the third passes (2 + 1) and the fourth is refused (3 + 1).
  if (delta === 1 && !actor.isAccepted && actor.votesUsed + 1 > actor.votesPerPerson) {
    throw illegal('You have used all your votes.');
  }
  const count = own + delta;
  // A count that falls to 0 loses its key instead of staying as a zero.
  const votes = count > 0 ? { ...others, [actor.personId]: count } : others;
  return [{ ...note, data: { ...note.data, votes } }];
}

function addPage(
  pages: readonly BoardPageInfo[],
  page: { id: string; title: string },
): BoardPageInfo[] | null {
  // The same page came twice: null says that the pages stay as they are.
  if (pages.some(({ id }) => id === page.id)) return null;
  // One past the highest position, so 0 and 1 give 2; the -1 makes it 0 when there are no pages.
  const position = Math.max(-1, ...pages.map((one) => one.position)) + 1;
  return [...pages, { ...page, position }];
}

/**
 * Expects the pages in their final order and makes each position equal to its index. Pages that
 * already fit stay the same objects.
 */
const numbered = (pages: readonly BoardPageInfo[]): BoardPageInfo[] =>
  pages.map((page, position) => (page.position === position ? page : { ...page, position }));

function movePage(content: BoardContent, id: string, position: number): BoardPageInfo[] {
  needPage(content, id);
  const others = sortPages(content.pages.filter((page) => page.id !== id));
  const moved = content.pages.filter((page) => page.id === id);
  // `position` counts among the other pages: A moved to 1 in A, B, C gives B, A, C. A number past
  // the end puts it last.
  return numbered(others.toSpliced(position, 0, ...moved));
}

function deletePage(content: BoardContent, id: string): OpResult {
  needPage(content, id);
  if (content.pages.length === 1) throw illegal('A board needs at least one page.');
  const gone: BoardItem[] = [];
  // Finds only what `content` holds, so the page's items have to be in it. Those deleted before
  // are not reported again.
  for (const item of content.items.values()) {
    if (item.pageId === id && !item.deleted) gone.push({ ...item, deleted: true });
  }
  return { items: gone, pages: numbered(sortPages(content.pages.filter((page) => page.id !== id))) };
}
