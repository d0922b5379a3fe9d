/** The steps that the assistant walks a website's visitors through: a small tree, and what can be wrong with it. */

import { inEnglish } from '../words.ts';

/** What a `collect` step asks for. */
export const COLLECTED_FIELDS = ['name', 'phone', 'email', 'other'] as const;
export type CollectedField = (typeof COLLECTED_FIELDS)[number];

/** `wrap`: the chat ends; `person`: somebody takes over. */
export const END_OUTCOMES = ['wrap', 'person'] as const;
export type EndOutcome = (typeof END_OUTCOMES)[number];

/** A `next` of null stops there. */
export type LiveChatStep = { id: string; text: string } & (
  | { kind: 'say'; next: string | null }
  | { kind: 'ask'; choices: { label: string; next: string | null }[] }
  | { kind: 'collect'; field: CollectedField; label: string; next: string | null }
  | { kind: 'end'; outcome: EndOutcome }
);
export type LiveChatStepKind = LiveChatStep['kind'];

export type LiveChatFlow = { version: 1; root: string | null; nodes: LiveChatStep[] };

export const CHAT_FLOW_LIMITS = {
  steps: 60,
  text: 500,
  label: 60,
  choicesLeast: 2,
  choicesMost: 8,
} as const;

/** The form of the ids of steps and of the questions before a chat. */
export const stepIdPattern = /^[a-z0-9]{8}$/;

export function makeStepId(): string {
  const characters = 'abcdefghijklmnopqrstuvwxyz0123456789';
  const bytes = crypto.getRandomValues(new Uint8Array(8));
  return Array.from(bytes, (byte) => characters.charAt(byte % characters.length)).join('');
}

/**
 * What is wrong with a tree: one message for `root`, for `nodes` and for each step's id; empty when it is sound.
 * Pages run it while the tree is edited, and the server before it keeps one.
 */
export function checkChatFlow({ root, nodes }: LiveChatFlow): Record<string, string> {
  const problems = new Map<string, string>();
  const report = (key: string, problem: string | null) => {
    if (problem && !problems.has(key)) problems.set(key, problem);
  };

  if (nodes.length > CHAT_FLOW_LIMITS.steps) report('nodes', inEnglish('At most 60 steps.'));

  const steps = new Map<string, LiveChatStep>();
  for (const step of nodes) {
    if (!stepIdPattern.test(step.id)) report(step.id, inEnglish('This step has a bad id.'));
    else if (steps.has(step.id)) report(step.id, inEnglish('Two steps share an id.'));
    else steps.set(step.id, step);
  }

  if (root === null && nodes.length > 0) report('root', inEnglish('Choose where the chat starts.'));
  if (root !== null && !steps.has(root)) report('root', inEnglish('The first step is not in the tree.'));

  for (const step of nodes) report(step.id, stepProblem(step, steps));
  for (const step of steps.values()) report(step.id, loopProblem(step, steps));
  return Object.fromEntries(problems);
}

type KnownSteps = ReadonlyMap<string, LiveChatStep>;

function stepProblem(step: LiveChatStep, steps: KnownSteps): string | null {
  const { text, label } = CHAT_FLOW_LIMITS;
  if (!step.text || step.text.length > text) return inEnglish('Words of 1 to 500 characters.');

  const choiceProblem = step.kind === 'ask' ? choicesProblem(step.choices) : null;
  if (choiceProblem) return choiceProblem;

  if (nextIds(step).some((next) => next !== null && !steps.has(next))) {
    return inEnglish('This step leads to a step that is not there.');
  }
  if (step.kind === 'collect' && (!step.label || step.label.length > label)) {
    return inEnglish('A label of 1 to 60 characters.');
  }
  return null;
}

function nextIds(step: LiveChatStep): (string | null)[] {
  if (step.kind === 'end') return [];
  return step.kind === 'ask' ? step.choices.map(({ next }) => next) : [step.next];
}

function choicesProblem(choices: readonly { label: string }[]): string | null {
  const { choicesLeast, choicesMost, label: longest } = CHAT_FLOW_LIMITS;
  if (choices.length < choicesLeast || choices.length > choicesMost) return inEnglish('Give 2 to 8 choices.');
  if (choices.some(({ label }) => !label.trim() || label.length > longest)) {
    return inEnglish('Each choice needs 1 to 60 characters.');
  }
  const labels = new Set(choices.map(({ label }) => label.trim().toLowerCase()));
  return labels.size < choices.length ? inEnglish('Each choice once.') : null;
}

/** Words that are said without waiting for the visitor have to come to an end. */
function loopProblem(start: LiveChatStep, steps: KnownSteps): string | null {
  const passed = new Set<LiveChatStep>();
  let step: LiveChatStep | undefined = start;
  while (step?.kind === 'say') {
    if (passed.has(step)) return inEnglish('These steps lead back to themselves.');
    passed.add(step);
    if (passed.size > CHAT_FLOW_LIMITS.steps) return inEnglish('Too many steps in a row without a question.');
    step = step.next === null ? undefined : steps.get(step.next);
  }
  return null;
}
