/** What the editor of the steps does with a tree. Each function answers a new one, with all untouched steps as they were. */
import {
  type LiveChatFlow,
  type LiveChatStep,
  type LiveChatStepKind,
  makeStepId,
} from '#shared/vocabulary/chat-flow.ts';
import { refill } from './refill.ts';

export const emptyLiveChatFlow: LiveChatFlow = { version: 1, root: null, nodes: [] };

/** The first step that is added is the one with which the chat starts. */
export function addStep(flow: LiveChatFlow): LiveChatFlow {
  const step: LiveChatStep = { id: makeStepId(), kind: 'say', text: '', next: null };
  return { ...flow, root: flow.root ?? step.id, nodes: [...flow.nodes, step] };
}

export const putStep = (flow: LiveChatFlow, place: number, step: LiveChatStep): LiveChatFlow => ({
  ...flow,
  nodes: flow.nodes.with(place, step),
});

/** Whatever led to the step stops there from now on. */
export function removeStep({ root, ...flow }: LiveChatFlow, id: string): LiveChatFlow {
  const leads = (step: { next: string | null }) => step.next === id;
  const nodes = flow.nodes
    .filter((step) => step.id !== id)
    .map((step): LiveChatStep => {
      if (step.kind === 'end') return step;
      if (step.kind !== 'ask') return leads(step) ? { ...step, next: null } : step;
      if (!step.choices.some(leads)) return step;
      return {
        ...step,
        choices: step.choices.map((choice) => (leads(choice) ? { ...choice, next: null } : choice)),
      };
    });
  return { ...flow, nodes, root: root === id ? (nodes[0]?.id ?? null) : root };
}

export function changeFlowStepKind({ id, text }: LiveChatStep, kind: LiveChatStepKind): LiveChatStep {
  const choice = { label: '', next: null };
  switch (kind) {
    case 'say':
      return { id, text, kind, next: null };
    case 'ask':
      return { id, text, kind, choices: [choice, choice] };
    case 'collect':
      return { id, text, kind, field: 'phone', label: '', next: null };
    case 'end':
      return { id, text, kind, outcome: 'wrap' };
    default:
      return kind satisfies never;
  }
}

/** Without the spaces around what was typed. */
export const trimmedFlow = (flow: LiveChatFlow): LiveChatFlow => ({
  ...flow,
  nodes: flow.nodes.map((typed) => {
    const step = { ...typed, text: typed.text.trim() };
    if (step.kind === 'collect') return { ...step, label: step.label.trim() };
    if (step.kind !== 'ask') return step;
    return {
      ...step,
      choices: step.choices.map(({ label, next }) => ({ label: label.trim(), next })),
    };
  }),
});

/** The tree in the editor once its save was answered. What was changed meanwhile stays. */
export const refillFlow = (now: LiveChatFlow, sent: LiveChatFlow, saved: LiveChatFlow): LiveChatFlow => ({
  ...now,
  nodes: refill(now.nodes, { sent: sent.nodes, saved: saved.nodes }),
});
