/** For those who are not on the team, and name themselves in the ticket's history. */
export { deleteTicket, restoreTicket } from '../ticket/deleted.ts';
