import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { readableConversation } from '#server/domains/chat/public/access.ts';
import { boardTemplates } from '#shared/boards/templates.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { NewBoardRequest } from '#shared/rules/boards.ts';
import { calendarPages } from './calendar.ts';
import { needLumra } from './coming.ts';
import { type ItemPlace, newItem } from './public/busy-wall.ts';
import { makeBoard } from './public/make-board.ts';

/** Whoever makes a board is its host. */
export function newBoard(member: Member, request: NewBoardRequest): { id: string } {
  const { organizationId, membershipId: hostId } = member;
  const { title, format, finishTo, clientKey } = request;
  needLumra(organizationId);
  if (finishTo) readableConversation(finishTo, member);
  const madeBy = clientKey && `${hostId} ${clientKey}`;
  return write(() => {
    const earlier = madeBy && get<{ id: string }>(sql`select id from boards where madeBy = ${madeBy}`);
    if (earlier) {
      // The answer was lost, and they thought of a better name or another chat.
      run(sql`update boards set title = ${title}, finishTo = ${finishTo ?? null} where id = ${earlier.id}`);
      return earlier;
    }
    refuseAboveLimit(organizationId);
    const pages = pagesFor(request);
    return { id: makeBoard({ organizationId, hostId, title, format, finishTo, madeBy, pages }) };
  });
}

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
  const say = (english: string) => (Object.hasOwn(words, english) && words[english]) || english;
  const calendar = format === 'calendar' ? Object.values(calendarPages(start, locale)) : [];
  return boardTemplates[format].pages.map(({ title, items }, number) => ({
    title: say(title),
    items: (place: ItemPlace): BoardItem[] => [
      ...items.map((item, index) => {
        const box = [item.x, item.y, item.w, item.h] as const;
        if (item.kind === 'text') {
          return newItem(place, 'text', box, 1, { text: say(item.text), size: 48, colour: '#111111' });
        }
        const label = item.number ? `${say(item.label)} ${item.number}` : say(item.label);
        return newItem(place, 'frame', box, -index - 1, { label, colour: item.colour ?? null });
      }),
      ...(calendar[number] ?? []).map(({ label, x, y, w, h }, index) =>
        newItem(place, 'frame', [x, y, w, h], -index - 1, { label, colour: null }),
      ),
    ],
  }));
}
