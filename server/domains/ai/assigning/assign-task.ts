/** For whom a new ticket is: what the engine is asked, and what plain rules say where there is none. */
import { emptied, engineTask } from '#server/domains/qimo/public/engine-task.ts';
import {
  type AssignEngineInput,
  type AssignEngineReply,
  assignEngineInputRule,
  assignEngineReplyRule,
} from '#shared/rules/qimo-offers.ts';
import { fittingReplies, LEAST_FIT, sentencesOf } from '../drafting/fitting-replies.ts';

export const assignTask = engineTask<AssignEngineInput, AssignEngineReply>({
  name: 'assign',
  instructions: `You read a new e-mail to a team and say who of the team it is for. "people" are those who can have it: what each
handles in the team's own words, and which tickets like this one they had lately.
"why" is the first of these that is so: "named", the customer asks for that person by name (a greeting counts, their own
signature does not); "their_work", it is what that person handles; "handled_before", they had tickets like it; "unsure", you
cannot tell, and then "ref" is null.
Answer with {"ref": "p1", "why": "named"}.`,
  input: assignEngineInputRule,
  reply: assignEngineReplyRule,
  withoutStrangers: ({ people, ...record }) => ({ ...record, people: emptied(people, 'subject') }),
  // Tried in the order in which the instructions list the reasons, and the first that finds
  // somebody wins. Each rule gives undefined when it cannot tell, so the last value is reached
  // when all three do.
  sample: (record) =>
    named(record) ?? theirWork(record) ?? handledBefore(record) ?? { ref: null, why: 'unsure' },
});

type Found = Pick<AssignEngineReply, 'ref' | 'why'>;

/**
 * Digits, spaces and other punctuation end a word: "Ben, call 2 people" gives ben, call, people. A
 * text without letters gives an empty list, not null.
 */
const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{M}’'-]+/gu) ?? [];

/** By their first name or all of it, unless somebody else here is called so, or the customer is. */
function named({ ticket, messages, people }: AssignEngineInput): Found | undefined {
  const text = wordsIn([ticket.subject, ...messages].join('\n'));
  const written = new Set(text);
  // The spaces at both ends let a full name match at word borders alone: " ben marlow " is not
  // found in " ruben marlow ". Line breaks and commas between the words are gone by now.
  const all = ` ${text.join(' ')} `;
  const ownNames = new Set(wordsIn(ticket.fromName ?? ''));
  const firstOf = (name: string) => wordsIn(name)[0] ?? '';
  const found = people.filter(({ name }) => {
    const whole = wordsIn(name);
    // A full name of two words or more counts even if a colleague shares the first name or the
    // customer has it too. Those checks are for the first name alone.
    if (whole.length > 1 && all.includes(` ${whole.join(' ')} `)) return true;
    const first = firstOf(name);
    const isOnlyTheirs = people.filter((other) => firstOf(other.name) === first).length === 1;
    // With two Bens on the team, "Ben" finds neither of them. A customer called Ben who signs with
    // it finds nobody either.
    return written.has(first) && isOnlyTheirs && !ownNames.has(first);
  });
  // An e-mail that names both Ben and Cleo decides nothing here, and the next rule is asked.
  return found.length === 1 && found[0] ? { ref: found[0].ref, why: 'named' } : undefined;
}

function theirWork({ ticket, messages, people }: AssignEngineInput): Found | undefined {
  // People without words of their own are left out, since there is nothing to compare the e-mail
  // with.
  const jobs = people.flatMap(({ ref, handles }) => (handles ? [{ name: handles, text: handles, ref }] : []));
  const [best] = fittingReplies(jobs, [ticket.subject, ...messages.flatMap(sentencesOf)]);
  return best && best.fit >= LEAST_FIT / 2 ? { ref: best.reply.ref, why: 'their_work' } : undefined;
}

function handledBefore({ people }: AssignEngineInput): Found | undefined {
  const [first, second] = people.toSorted((one, other) => other.recent.length - one.recent.length);
  // There has to be a clear lead: 2 tickets against 1 is enough, while 2 against 2 or none at all
  // leaves it open. Somebody alone is compared with 0.
  const isClear = first && first.recent.length > (second?.recent.length ?? 0);
  return isClear ? { ref: first.ref, why: 'handled_before' } : undefined;
}
