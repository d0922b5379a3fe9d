/** Whom on the team somebody names: by a first name, a whole one, or what everybody calls them. */
import { nameFinder, namesIn, withName } from '#server/domains/people/public/called.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { unsure } from './plain-answers.ts';

type WithTeam = Pick<AgentEngineInput, 'team'>;
type Teammate = { id: string; name: string; nickname: string | null; me: boolean };

type Known = { people: Teammate[]; find: (name: string) => Teammate[] };
/** A sentence is read in many ways, and each looks for names. */
const known = new WeakMap<object, Known>();
const NOBODY: NonNullable<AgentEngineInput['team']> = [];

function knownOf({ team = NOBODY }: WithTeam): Known {
  const before = known.get(team);
  if (before) return before;
  const people = team.flatMap(({ id, name, firstName, nickname = null, me = false }) =>
    id ? [{ id, name: name ?? firstName, nickname, me }] : [],
  );
  const found = { people, find: nameFinder(people) };
  known.set(team, found);
  return found;
}

export const teammates = (input: WithTeam): Teammate[] => knownOf(input).people;
export const isTeammate = (input: WithTeam, name: string): boolean => knownOf(input).find(name).length > 0;
export const teammatesIn = (said: string, input: WithTeam) => namesIn(said, knownOf(input).find);

const WHOM = 'Whom do you mean?';

/** Asks which one where a name is more than one person's: their whole names stand on buttons. */
export function askWhom(said: string, input: WithTeam): object | undefined {
  const shared = teammatesIn(said, input).find(({ people }) => people.length > 1);
  if (!shared) return undefined;
  const names = [...new Set(shared.people.map(({ name }) => name))];
  return names.length > 1
    ? unsure(WHOM, { followUps: names })
    : unsure('More than one person here is called that. Choose them on the ticket.');
}

/** What somebody wants, whichever of those who share a name they mean. */
export const withAnyOfThem = (said: string, input: WithTeam): string =>
  teammatesIn(said, input)
    .filter(({ people }) => people.length > 1)
    .reduceRight((words, shared) => withName(words, shared, shared.people[0]?.name ?? shared.text), said);

/** "Ben Marlow" answers what Sibbo has just asked: it is the question before, with the whole name in it. */
export function withNameToldNow({
  words,
  history,
  team,
}: Pick<AgentEngineInput, 'words' | 'history' | 'team'>): string {
  const [question, asked] = history.slice(-2);
  if (question?.from !== 'person' || asked?.from !== 'sibbo' || !asked.text.startsWith(WHOM)) return words;
  const [told] = teammatesIn(words, { team });
  if (told?.text !== words.trim()) return words;
  const wish = withNameToldNow({ words: question.text, history: history.slice(0, -2), team });
  const [person, ...others] = told.people;
  const shared = teammatesIn(wish, { team }).find(
    ({ people }) => people.length > 1 && people.some(({ id }) => id === person?.id),
  );
  return person && others.length === 0 && shared ? withName(wish, shared, person.name) : wish;
}
