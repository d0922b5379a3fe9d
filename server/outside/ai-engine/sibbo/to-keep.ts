/** What somebody wants to keep, read without an AI engine: a task, something about themselves, what they are called. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { answer, capital, unsure } from './plain-answers.ts';
import { timeIn } from './times.ts';

const TASK =
  /^(?:add|create|make|note)(?: me)?(?: an?| the)?(?: new)?(?: crm)? (?:task|to-?do)(?: for me)?(?:(?: to|:| -)? (?<what>.+))?$/i;
/** What is about a ticket became a reminder of it before. */
const REMIND =
  /^remind me (?:(?<day>(?:today|tonight|tomorrow|on|at|in|next|this)\b.*?) )?(?:to|about|of) (?<what>.+)$/i;
/** What they say about others is not about them. */
const ABOUT_ME =
  /^(?:remember|keep in mind|note)(?: that|:)? (?<what>(?:i|i['’](?:m|ve|ll|d)|my|we|our)\b.+)$/i;
const NAME = /^[Cc]all me (?<what>\p{Lu}[\p{L}\p{M}’'-]*)$/u;

const EXAMPLE = 'Add a task: call Helen';

export function toKeep(input: AgentEngineInput): object | undefined {
  const { words, abilities } = input;
  const propose = (kind: string, payload: object) => answer('', { proposals: [{ kind, payload }] });
  const asked = TASK.exec(words) ?? REMIND.exec(words);
  if (asked) {
    const { what, day } = asked.groups ?? {};
    const task = [what, day].filter(Boolean).join(' ');
    if (task === '') return unsure(`I need the task itself. Say it like “${EXAMPLE}”.`);
    return abilities.crm
      ? propose('crm.task', taskFrom(task, input))
      : unsure('Tasks stand in Halvo CRM, and you are not there. I can remind you of a ticket.');
  }
  const text = ABOUT_ME.exec(words)?.groups?.what;
  if (text !== undefined && text.length <= limits.memoryText && !text.includes('@')) {
    return propose('memory.save', { about: { kind: 'me' }, memoryKind: 'fact', text: capital(text) });
  }
  const nickname = NAME.exec(words)?.groups?.what;
  return nickname !== undefined && nickname.length <= limits.nickname
    ? propose('team.nickname', { who: { kind: 'me' }, nickname })
    : undefined;
}

/** The day goes where tasks have one. An hour stays in the words, as tasks have none. */
function taskFrom(said: string, input: AgentEngineInput): object {
  const time = timeIn(said, input);
  const isDayAlone = time && time.start === null;
  const title = isDayAlone ? said.replace(time.text, '').replace(/\s+(?:by|on|until|,)?\s*$/i, '') : said;
  return {
    title: capital(title.trim() || said).slice(0, limits.title),
    notes: said.length > limits.title ? said : null,
    dueOn: time?.day ?? null,
    clientId: null,
  };
}
