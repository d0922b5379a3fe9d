/*
 * Answers the HTTP requests of the check-in pages: list, ask for one, mark its news as read,
 * settle a suggestion. Asking and settling both answer with the whole fresh list, so a page can
 * replace what it holds.
 */
import { write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { settleRecordNews } from '#server/domains/notifications/public/settle-news.ts';
import { checkinMoveRule } from '#shared/rules/qimo-reviews.ts';
import { moveOfCheckin, readableCheckin, settleMove } from './checkins.ts';
import { askForCheckin, listFor } from './writing.ts';

export const checkinRoutes = [
  route('GET', '/ketto-ai/checkins', {}, ({ member }) => listFor(member)),
  route('POST', '/ketto-ai/checkins', { can: 'ticket.work' }, ({ member }) => askForCheckin(member)),
  route(
    'POST',
    '/ketto-ai/checkins/:checkin/seen',
    { can: 'everyone', sees: { checkin: readableCheckin } },
    ({ member, checkin }) => write(() => settleRecordNews(checkin.id, [member.membershipId])),
  ),
  route(
    'PATCH',
    '/ketto-ai/checkins/:checkin/moves/:move',
    { can: 'ticket.work', sees: { checkin: readableCheckin, move: moveOfCheckin }, body: checkinMoveRule },
    ({ member, move, body }) => {
      // A move that is settled already is left as it is, and the member still gets the list with
      // its true state.
      write(() => settleMove(move.id, body.state));
      return listFor(member);
    },
  ),
];
