/** For what is made of tickets in Sibbo's words, such as a column on a board: it holds those that Sibbo would find. */
export { ticketLookups } from '../sibbo/lookups.ts';
