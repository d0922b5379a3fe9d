/** How Halvo Qimo walks a visitor through the steps: plain functions over a tree and a place in it. */
import type { EndOutcome, LiveChatFlow, LiveChatStep } from '#shared/vocabulary/chat-flow.ts';

export type Saying = {
  text: string;
  /** Answers to choose from. */
  choices: string[];
};

export type Turn = {
  says: Saying[];
  /** The step whose answer is awaited; null when the steps are over. */
  at: string | null;
  outcome?: EndOutcome;
};

/** What it says from a step on, until the visitor has to answer or nothing follows. */
export function walkFrom(flow: LiveChatFlow, stepId: string | null): Turn {
  const steps = new Map(flow.nodes.map((step) => [step.id, step]));
  const says: Saying[] = [];
  let step = stepId === null ? undefined : steps.get(stepId);
  // Saved trees have no circles of words, and one that had would still come to an end here.
  while (step && says.length <= flow.nodes.length) {
    const choices = step.kind === 'ask' ? step.choices.map(({ label }) => label) : [];
    says.push({ text: step.text, choices });
    if (step.kind === 'end') return { says, at: null, outcome: step.outcome };
    if (step.kind !== 'say') return { says, at: step.id };
    step = step.next === null ? undefined : steps.get(step.next);
  }
  return { says, at: null };
}

export type Detail = Pick<Extract<LiveChatStep, { kind: 'collect' }>, 'id' | 'field' | 'label'> & {
  value: string;
};

/**
 * What follows when the visitor has answered the step. Undefined: what they sent is no answer to it, so they may have a
 * question of their own.
 */
export function answerStep(
  flow: LiveChatFlow,
  stepId: string,
  words: string,
): (Turn & { detail?: Detail }) | undefined {
  const step = flow.nodes.find(({ id }) => id === stepId);
  // A photo alone answers nothing.
  if (!words.trim()) return undefined;
  if (step?.kind === 'collect') {
    const { id, field, label } = step;
    return { ...walkFrom(flow, step.next), detail: { id, field, label, value: words.trim() } };
  }
  if (step?.kind !== 'ask') return { says: [], at: null };
  const chosen = step.choices.find(({ label }) => isSame(label, words));
  return chosen && walkFrom(flow, chosen.next);
}

const isSame = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();
