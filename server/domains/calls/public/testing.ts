/** For tests of areas in which something goes on that belongs to a call. */
export { endWhatIsOver } from '../minding.ts';
