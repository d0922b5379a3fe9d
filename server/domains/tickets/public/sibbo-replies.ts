/** For cards that do more than answer a customer: the answer is a part of them, with all that a card of its own looks at. */
export { needUnanswered, replying } from '../sibbo/replying.ts';
