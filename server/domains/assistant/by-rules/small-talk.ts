/*
 * Answers greetings, thanks and calls for help at once, without lookups. The patterns span the
 * whole sentence, so "thanks, now show my inbox" is no small talk and gives `undefined`. They
 * expect small letters.
 */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { answer } from './plain-answers.ts';

const HELLO =
  /^sibbo$|^(?:hi|hello|hey|good (?:morning|afternoon|evening)|how are you)(?: there)?(?:,? sibbo)?$/;
const THANKS =
  /^(?:thanks?(?: you)?(?: (?:a lot|so much|very much))?|great|perfect|nice|well done|cool|ok(?:ay)?)(?:,? sibbo)?$/;
const HELP =
  /^(?:help(?: me)?|who are you|what are you|what can (?:you|i) (?:do|ask|say)(?: .+)?|how (?:does this|do you) work)$/;

/** Nobody wants to see the tickets in which "Thanks" stands. */
export function smallTalk({ person, abilities }: AgentEngineInput, said: string): object | undefined {
  // Marks at the end go first, or "hi!" would miss its pattern.
  const words = said.replace(/[.!?]+$/, '');
  // The calendar question is suggested only to those who can use a calendar.
  const followUps = [
    'What’s waiting on me?',
    'Sum up my inbox',
    ...(abilities.calendar ? ['When am I free this week?'] : []),
  ];
  if (HELLO.test(words)) {
    // Without any name the greeting is a plain "Hello!".
    const name = person.nickname ?? person.firstName;
    return answer(`Hello${name ? ` ${name}` : ''}! What can I do for you?`, { followUps });
  }
  if (THANKS.test(words)) return answer('You’re welcome.');
  if (!HELP.test(words)) return undefined;
  return answer(
    'I find tickets, files and free times, check sums, write replies, give tickets out and book visits. Nothing happens until you press it. Say it in one sentence, like “Give the boiler tickets to Ben”.',
    { followUps },
  );
}
