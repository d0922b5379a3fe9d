/*
 * Answers greetings, thanks, wishes to undo and calls for help with ready words, and looks nothing
 * up. Each pattern has to fit the whole sentence once its closing marks are gone, so "thanks,
 * close the boiler ticket" gives undefined and is left to the caller. The sentence has to come in
 * small letters, since the patterns do not allow for capitals.
 */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { FOLLOW_UPS } from './own-buttons.ts';
import { answer, lines, unsure } from './plain-answers.ts';

const HELLO =
  /^sibbo$|^(?:hi|hello|hey|good (?:morning|afternoon|evening)|how are you)(?: there)?(?:,? sibbo)?$/;
const THANKS =
  /^(?:thanks?(?: you)?(?: (?:a lot|so much|very much))?|great|perfect|nice|well done|cool|ok(?:ay)?)(?:,? sibbo)?$/;
const UNDO = /^(?:(?:undo|cancel|stop)(?: (?:it|that|this))?|take (?:it|that|this) back)$/;
const HELP =
  /^(?:help(?: me)?|who are you|what are you|what can (?:you|i) (?:do|ask|say)(?: .+)?|how (?:does this|do you) work)$/;

/** Nobody wants to see the tickets in which "Thanks" stands. */
export function smallTalk({ person, abilities }: AgentEngineInput, said: string): object | undefined {
  const words = said.replace(/[.!?]+$/, '');
  const { waiting, inbox, free } = FOLLOW_UPS;
  // Free times are offered only to those who have a calendar to look into.
  const followUps = [waiting, inbox, ...(abilities.calendar ? [free] : [])];
  if (HELLO.test(words)) {
    const name = person.nickname ?? person.firstName;
    return answer(name ? `Hello ${name}! What can I do for you?` : 'Hello! What can I do for you?', {
      followUps,
    });
  }
  if (THANKS.test(words)) return answer('You’re welcome.');
  if (UNDO.test(words)) return unsure('Press Undo on the card, or under “What Sibbo did”.');
  if (!HELP.test(words)) return undefined;
  const text = lines(
    'I find tickets, files and free times, check sums, write replies, give tickets out and book visits.',
    'Nothing happens until you press it.',
    'Say it in one English sentence, like “Give the boiler tickets to Ben”.',
  );
  return answer(text, { followUps });
}
