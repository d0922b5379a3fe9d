/*
 * Creates a board for a member out of a request, filled with the pages of its format's template,
 * and keeps the organization's limit on open boards. The client's key, joined to the membership
 * id, is stored on the board as `madeBy`, so that a repeated request finds the board it made
 * before. Looking it up, deleting replaced boards, counting the open ones and inserting run in
 * that order inside one write.
 */
import type { Member } from '#server/core/accounts.ts';
import { keyIsTaken } from '#server/core/attempts.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { readableConversation } from '#server/domains/chat/public/access.ts';
import { boardTemplates } from '#shared/boards/templates.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { NewBoardRequest } from '#shared/rules/boards.ts';
import type { BoardFormat } from '#shared/vocabulary/boards.ts';
import { calendarPages } from './calendar.ts';
import { needLumra } from './coming.ts';
import { deleteBoard } from './delete-board.ts';
import { type ItemPlace, newItem } from './public/busy-wall.ts';
import { makeBoard } from './public/make-board.ts';

type Made = { id: string; format: BoardFormat };

/** Whoever makes a board is its host. */
export function newBoard(member: Member, request: NewBoardRequest): { id: string } {
  const { organizationId, membershipId: hostId } = member;
  const { title, format, finishTo, clientKey, insteadOf = [] } = request;
  needLumra(organizationId);
  if (finishTo) readableConversation(finishTo, member);
  // The membership id in front keeps the keys of two members apart: the same key from somebody
  // else neither finds nor replaces this member's board.
  const requestOf = (key: string) => `${hostId} ${key}`;
  const madeBy = clientKey && requestOf(clientKey);
  return write(() => {
    const same = madeBy && get<Made>(sql`select id, format from boards where madeBy = ${madeBy}`);
    if (same) {
      // A repeat may bring another title or conversation, which overwrite the old ones, but not
      // another format: the board's pages were already laid out for the first.
      if (same.format !== format) throw keyIsTaken();
      run(sql`update boards set title = ${title}, finishTo = ${finishTo ?? null} where id = ${same.id}`);
      return { id: same.id };
    }
    // Their answers were lost, and then the maker chose something else. What somebody has drawn on since is a board of its own.
    const replaced = all<{ id: string }>(
      sql`select id from boards where madeBy in ${anyOf(insteadOf.map(requestOf))} and seq = 0
            and (select count(*) from boardPeople where boardId = boards.id) = 1`,
    );
    // Comes before the limit is counted, so that a board being replaced does not take the room of
    // its successor.
    for (const { id } of replaced) deleteBoard(member, id);
    refuseAboveLimit(organizationId);
    const pages = pagesFor(request);
    return { id: makeBoard({ organizationId, hostId, title, format, finishTo, madeBy, pages }) };
  });
}

/**
 * Call it before the new board is inserted, which would otherwise count itself. With a limit of 3,
 * two open boards pass and three are refused; 0 refuses at once, and null means no limit.
 */
export function refuseAboveLimit(organizationId: string): void {
  const { openBoards } = settings;
  const open = get<{ count: number }>(
    sql`select count(*) as count from boards where organizationId = ${organizationId} and finishedAt is null and not fromMeeting`,
  );
  if (openBoards === null || (open?.count ?? 0) < openBoards) return;
  const message = `Your vavado already has ${openBoards} boards open. Finish one to start another.`;
  throw new Refusal(409, 'too_many', message);
}

/** The template in the maker's language: their page sends its words along. */
function pagesFor({ format, words = {}, start = now().slice(0, 10), locale }: NewBoardRequest) {
  // `hasOwn` keeps a text such as "constructor" from finding what all objects inherit. An empty
  // translation falls back to English.
  const say = (english: string) => (Object.hasOwn(words, english) && words[english]) || english;
  const calendar = format === 'calendar' ? Object.values(calendarPages(start, locale)) : [];
  return boardTemplates[format].pages.map(({ title, items }, number) => ({
    title: say(title),
    // A function, because the page's id and the host's place on the board exist only once
    // `makeBoard` has made them.
    items: (place: ItemPlace): BoardItem[] => [
      ...items.map((item, index) => {
        const box = [item.x, item.y, item.w, item.h] as const;
        if (item.kind === 'text') {
          return newItem(place, 'text', box, 1, { text: say(item.text), size: 48, colour: '#111111' });
        }
        // The number is added after translating, so "Week" with 2 becomes "Week 2" and only "Week"
        // needs a translation.
        const label = item.number ? `${say(item.label)} ${item.number}` : say(item.label);
        return newItem(place, 'frame', box, -index - 1, { label, colour: item.colour ?? null });
      }),
      ...(calendar[number] ?? []).map(({ label, x, y, w, h }, index) =>
        newItem(place, 'frame', [x, y, w, h], -index - 1, { label, colour: null }),
      ),
    ],
  }));
}
