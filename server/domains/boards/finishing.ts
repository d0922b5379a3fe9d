/**
 * Boards that are over stay to be read. Their PDF is drawn here, since nobody may have a page open any more, and goes to
 * the conversation that was chosen for it. What is still due when the server stops is sent after its next start.
 */

import { setTimeout } from 'node:timers/promises';
import { type Member, memberById } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { isNoRoom, note } from '#server/core/no-room.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { conversationsAmong } from '#server/domains/chat/public/conversation.ts';
import { needToWriteIn, postText } from '#server/domains/chat/public/post-text.ts';
import { removeFreeFiles } from '#server/domains/files/public/carriers.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { isStorageFull } from '#server/domains/files/public/storage.ts';
import { atMost } from '#shared/at-most.ts';
import { exportFileStem } from '#shared/boards/export/page-picture.ts';
import { approveBoardRule, finishRule, sendPdfRule } from '#shared/rules/boards.ts';
import { HOUR_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { type BoardRow, boardRow, msSinceFinish, type Sight, visibleBoard } from './boards.ts';
import { drawBoard } from './drawing/draw-board.ts';
import { boardLink } from './hosting.ts';
import { limits } from './limits.ts';
import { openBoards, presentOn } from './live.ts';
import { isHostOf } from './people.ts';
import { tellOfBoard } from './telling.ts';

const onBoard = { can: 'everyone', sees: { board: visibleBoard } } as const;

export const finishRoutes = [
  route('POST', '/boards/:board/finish', { ...onBoard, body: finishRule }, ({ member, board, body }) =>
    write(() => {
      needHost(member, board.id);
      finish(board.id, member.membershipId, body.sendPdf);
      if (body.sendPdf) wantPdf(board.id, { byId: member.membershipId, forGuests: body.toGuests });
    }),
  ),
  route('POST', '/boards/:board/send-pdf', { ...onBoard, body: sendPdfRule }, ({ member, board, body }) =>
    write(() => {
      needHost(member, board.id);
      const { finishedAt, pdf } = boardRow(board.id);
      if (!finishedAt) throw forbidden('You cannot do that on this board.');
      // Whoever did not get the answer presses again.
      if (pdf === 'posted' || pdf === 'due') return;
      const { conversationId, toGuests } = body;
      if (conversationId) {
        needToWriteIn(member, conversationId);
        update('boards', { finishTo: conversationId }, sql`id = ${board.id}`);
      }
      wantPdf(board.id, { byId: member.membershipId, forGuests: toGuests });
    }),
  ),
  route('POST', '/boards/:board/approve', { ...onBoard, body: approveBoardRule }, ({ member, board, body }) =>
    write(() => approve(member, board.id, body.conversationId)),
  ),
];

/** A draft is nobody's to finish: it becomes a board first. */
function needHost(member: Member, boardId: string): void {
  if (isHostOf(member, boardId) && !boardRow(boardId).draftOf) return;
  throw forbidden('You cannot do that on this board.');
}

/** Part of a write. A second answer to the question counts while nothing has gone out yet. */
function finish(boardId: string, finishedById: string | null, sendsPdf: boolean): void {
  run(
    sql`update boards set finishedAt = ${now()}, finishedById = ${finishedById}, timerEndsAt = null
        where id = ${boardId} and finishedAt is null`,
  );
  if (!sendsPdf) run(sql`update boards set pdf = null where id = ${boardId} and pdf = 'due'`);
  tellOfBoard(boardId);
}

/** Part of a write. `byId`: in whose name it goes; null after a board has finished by itself. */
function wantPdf(boardId: string, { byId, forGuests }: { byId: string | null; forGuests: boolean }): void {
  run(
    sql`update boards set pdf = 'due', pdfById = ${byId}, pdfForGuests = ${forGuests}
        where id = ${boardId} and pdf is not 'posted'`,
  );
  tellOfBoard(boardId);
  whenWritten(() => sendSoon(boardId));
}

/** Part of a write: from now on it is the team's. Asked again, since the answer was lost, nothing is posted twice. */
export function approve(member: Member, boardId: string, conversationId: string | null): void {
  const { sample } = boardRow(boardId);
  if (!isHostOf(member, boardId)) throw forbidden('You cannot do that on this board.');
  if (sample) throw forbidden('A sample board cannot be shared.');
  update('boards', { draftOf: null }, sql`id = ${boardId}`);
  if (conversationId)
    postText(member, conversationId, boardLink(boardId), { clientKey: `approve-${boardId}` });
  tellOfBoard(boardId);
}

type Place = { writer: Member; conversationId: string; hasGuests: boolean };

/** Who sends it where; nothing when the conversation is gone, or nobody who may send it there writes in it. */
function placeFor(board: BoardRow): Place | undefined {
  const { pdfById } =
    get<{ pdfById: string | null }>(sql`select pdfById from boards where id = ${board.id}`) ?? {};
  const hosts = all<{ id: string }>(
    sql`select membershipId as id from boardPeople
        where boardId = ${board.id} and role = 'host' and removedAt is null and membershipId is not null
        order by rowid`,
  );
  for (const id of pdfById ? [pdfById] : hosts.map((host) => host.id)) {
    const writer = memberById(id);
    const [place] = writer && board.finishTo ? conversationsAmong(writer, [board.finishTo]) : [];
    const isIn = place && !place.archived && place.can.post && (place.kind !== 'channel' || place.joined);
    if (writer && isIn) return { writer, conversationId: place.id, hasGuests: place.guests > 0 };
  }
  return undefined;
}

/**
 * Cards for hosts stay locked in what a whole conversation gets. So do those for members where guests read it, unless the
 * one who sends it was asked about that.
 */
function sightIn({ hasGuests }: Place, board: BoardRow): Sight {
  const isAsked = get(sql`select 1 from boards where id = ${board.id} and pdfForGuests`) !== undefined;
  return { role: 'viewer', kind: hasGuests && !isAsked ? 'visitor' : 'member', broughtById: null };
}

/** Drawing takes all of a processor. */
const inTurn = atMost(1);
const MOST_TRIES = 3;
const RETRY_MS = 10_000;

const dueBoard = (boardId: string): BoardRow | undefined => {
  const isDue = get(sql`select 1 from boards where id = ${boardId} and pdf = 'due'`) !== undefined;
  return isDue ? boardRow(boardId) : undefined;
};

function settle(boardId: string, pdf: BoardRow['pdf']): void {
  run(sql`update boards set pdf = ${pdf} where id = ${boardId} and pdf = 'due'`);
  tellOfBoard(boardId);
}

/** What people were writing when the board finished is in its PDF. */
async function awaitLastWords(boardId: string): Promise<void> {
  const board = dueBoard(boardId);
  const left = board && presentOn(boardId) > 0 ? limits.lastWords.awaitedMs - msSinceFinish(board) : 0;
  if (left > 0) await setTimeout(left, undefined, { ref: false });
}

const sendPdf = async (boardId: string): Promise<void> => {
  await awaitLastWords(boardId);
  await inTurn(async () => {
    for (let tries = 1; ; tries += 1) {
      try {
        await drawAndPost(boardId);
        return;
      } catch (error) {
        const problem = problemOf(error);
        if (problem || tries === MOST_TRIES) {
          if (!problem) console.error('The PDF of a board could not be made.', error);
          // Without a reason that its hosts could mend, they are told that none was sent, and can ask for it again.
          await note(() => settle(boardId, problem ?? null));
          return;
        }
      }
      await setTimeout(RETRY_MS, undefined, { ref: false });
    }
  });
};

const sendSoon = (boardId: string): void => void sendPdf(boardId).catch(console.error);

function problemOf(error: unknown): 'no_room' | 'no_place' | undefined {
  if (isNoRoom(error)) return 'no_room';
  return error instanceof Refusal ? 'no_place' : undefined;
}

async function drawAndPost(boardId: string): Promise<void> {
  const board = dueBoard(boardId);
  if (!board) return;
  const { organizationId } = board;
  const place = placeFor(board);
  if (!place || isStorageFull(organizationId)) {
    write(() => settle(boardId, place ? 'no_room' : 'no_place'));
    return;
  }
  const sight = sightIn(place, board);
  const pdf = await drawBoard(board, sight);
  const name = `${exportFileStem(board.title)}.pdf`;
  const file = await addFile([pdf], { organizationId, name, uploadedById: place.writer.membershipId });
  const isPosted = write(() => {
    const due = dueBoard(boardId);
    const there = due && placeFor(due);
    // Meanwhile a guest may have come, or the host has thought better of it.
    if (!there || sightIn(there, due).kind !== sight.kind || there.conversationId !== place.conversationId) {
      removeFreeFiles([file.id]);
      return due === undefined;
    }
    postText(there.writer, there.conversationId, '', { clientKey: `board-${boardId}`, fileIds: [file.id] });
    settle(boardId, 'posted');
    return true;
  });
  if (!isPosted) await drawAndPost(boardId);
}

/** Sends what is still due, and ends boards that nobody has changed for long where a setting says so. */
export function keepFinishing(): () => void {
  for (const { id } of all<{ id: string }>(sql`select id from boards where pdf = 'due'`)) sendSoon(id);
  const timer = setInterval(() => {
    try {
      finishIdleBoards();
    } catch (error) {
      console.error('Boards could not be finished; it will be tried again in a minute.', error);
    }
  }, MINUTE_MS);
  return () => clearInterval(timer);
}

export function finishIdleBoards(): void {
  if (settings.boardHours === 0) return;
  // Their people see how long it still takes.
  for (const { id } of all<{ id: string }>(sql`select id from boards where id in ${anyOf(openBoards())}`)) {
    tellOfBoard(id);
  }
  const idle = all<{ id: string }>(
    sql`select id from boards where finishedAt is null and draftOf is null
          and updatedAt <= ${fromNow(-settings.boardHours * HOUR_MS)}`,
  );
  for (const { id } of idle) {
    write(() => {
      finish(id, null, true);
      wantPdf(id, { byId: null, forGuests: false });
    });
  }
}
