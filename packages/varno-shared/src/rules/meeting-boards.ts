/** A board drawn from a meeting: what the AI engine gets to know, and the plan that it answers. */
import { z } from 'zod';
import { MEETING_SOURCES, boardPlanLimits as most } from '../vocabulary/meetings.ts';
import { id, text, trimmedText } from './form.ts';
import { calendarDay, timeZoneName } from './sibbo-talk.ts';

/**
 * Null where no line of the meeting can be named.
 */
const seq = z.int().min(0).max(10_000_000).nullable();
/**
 * A time of day from `00:00` to `23:59`, always with two digits for the hour: `09:05` passes,
 * `9:05` does not.
 */
const minute = z
  .string()
  .regex(/^([01]\d|2[0-3]):[0-5]\d$/)
  .nullable();
/**
 * An empty text and null both pass, so a reader has to treat both as no owner.
 */
const owner = trimmedText(0, most.owner).nullable();
const items = z.array(trimmedText(1, most.item)).max(most.items);

/**
 * A spoken line must have a number, so `lines` spells out the range instead of using the nullable
 * `seq`. The 1440 minutes are one full day. Lists may be empty, but they must be present.
 */
export const boardPlanInputRule = z.object({
  version: z.literal(1),
  meetingId: id,
  meeting: z.object({
    source: z.enum(MEETING_SOURCES),
    on: calendarDay,
    minutes: z.int().min(0).max(1440),
    people: z.int().min(1).max(500).nullable(),
  }),
  when: z.object({ today: calendarDay, timeZone: timeZoneName.nullable() }),
  summary: z.object({
    overview: trimmedText(0, most.overview),
    decisions: items,
    nextSteps: z.array(z.object({ owner, text: trimmedText(1, most.item) })).max(most.items),
    openQuestions: items,
  }),
  numbers: z
    .array(
      z.object({
        said: trimmedText(0, most.said),
        working: trimmedText(0, most.working),
        answer: trimmedText(0, most.answer),
        ok: z.boolean(),
        seq,
      }),
    )
    .max(most.numbers),
  promises: z
    .array(z.object({ owner, text: trimmedText(1, most.promise), due: calendarDay.nullable(), seq }))
    .max(most.promises),
  lines: z
    .array(
      z.object({
        seq: z.int().min(0).max(10_000_000),
        minute,
        who: trimmedText(0, most.owner),
        text: trimmedText(0, most.line),
      }),
    )
    .max(most.lines),
  /** Lines that the host marked. */
  marks: z.array(z.int().min(0).max(10_000_000)).max(most.marks),
});
export type BoardPlanInput = z.output<typeof boardPlanInputRule>;

/**
 * Spread into decisions and actions and used whole for questions and risks, so each can point back
 * to a line and a time.
 */
const point = { text: trimmedText(1, most.text), seq, minute };
/**
 * `n1` to `n8`. Only the form is checked here, not whether a node with that id exists.
 */
const node = z.string().regex(/^n[1-8]$/);
const label = trimmedText(1, most.label);

/**
 * Checks shape and bounds, but not whether an arrow's ends or a bar's `number` exist;
 * `withoutLooseEnds` filters those. `flow` may be null, but when present it needs at least two
 * nodes, as each chart needs at least two bars.
 */
export const boardPlanRule = z.object({
  title: trimmedText(1, most.title),
  decisions: z.array(z.object({ ...point, marked: z.boolean() })).max(most.decisions),
  actions: z.array(z.object({ owner, due: calendarDay.nullable(), ...point })).max(most.actions),
  questions: z.array(z.object(point)).max(most.questions),
  risks: z.array(z.object(point)).max(most.risks),
  flow: z
    .object({
      nodes: z
        .array(z.object({ id: node, label: trimmedText(1, most.node) }))
        .min(2)
        .max(most.nodes),
      edges: z.array(z.object({ from: node, to: node })).max(most.edges),
    })
    .nullable(),
  charts: z
    .array(
      z.object({
        title: label,
        bars: z
          .array(
            z.object({
              label,
              value: z.number().min(0).max(1_000_000_000_000),
              /** Which number of the record it shows. */
              number: z.int().min(0).max(59),
            }),
          )
          .min(2)
          .max(most.bars),
      }),
    )
    .max(most.charts),
  timeline: z.array(z.object({ on: calendarDay, label })).max(most.timeline),
});
export type BoardPlan = z.output<typeof boardPlanRule>;

export const boardPlanReplyRule = z.object({
  version: z.literal(1),
  plan: boardPlanRule,
  engine: z.object({ provider: text(0, 40), model: text(0, 120), demo: z.boolean() }),
  product: text(0, 80),
});
export type BoardPlanReply = z.output<typeof boardPlanReplyRule>;

/** An engine may name bars and arrows that lead to nothing: those are left out, and with them what has nothing left to show. */
export function withoutLooseEnds<Plan extends Pick<BoardPlan, 'flow' | 'charts'>>(
  plan: Plan,
  numbers: readonly unknown[],
): Plan {
  // Without a flow this is an empty set, since `Set` takes undefined as no items.
  const nodes = new Set(plan.flow?.nodes.map(({ id: nodeId }) => nodeId));
  // Gives a new plan and leaves the one passed in as it was. A bar's `number` counts from 0: with
  // 3 numbers, bars for 0, 2 and 5 lose the last, and the chart stays with two. Bars for 0 and 5
  // leave only one, so the chart goes, in keeping with the minimum in `boardPlanRule`. A flow
  // keeps its nodes even when no arrow is left.
  return {
    ...plan,
    flow: plan.flow && {
      ...plan.flow,
      edges: plan.flow.edges.filter(({ from, to }) => nodes.has(from) && nodes.has(to)),
    },
    charts: plan.charts
      .map((chart) => ({ ...chart, bars: chart.bars.filter(({ number }) => number < numbers.length) }))
      .filter(({ bars }) => bars.length >= 2),
  };
}
