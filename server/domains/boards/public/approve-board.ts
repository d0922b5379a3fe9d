/** For boards that Sibbo laid out: their person makes them the team's, and may share them in a conversation. */
export { approve as approveBoard } from '../finishing.ts';
