/** A meeting on one page of a board: what was decided and is to be done, and below it what the AI engine made of that. */

import { type ItemPlace, newItem } from '#server/domains/boards/public/busy-wall.ts';
import { type Area, columnsOfNotes } from '#server/domains/boards/public/columns.ts';
import { lineBox } from '#shared/boards/placing.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { MeetingSummary } from '#shared/records/meetings.ts';
import { worldHeight, worldWidth } from '#shared/vocabulary/boards.ts';
import { mergeNextSteps } from '#shared/vocabulary/meeting-summaries.ts';
import type { MeetingPlan } from './board-plan.ts';
import type { HostWords } from './host-words.ts';

/**
 * Kept free at the left, the right and the bottom of the page.
 */
const EDGE = 100;
/**
 * The heading takes 80 to 180, so what comes under it starts 60 lower.
 */
const TOP = 240;
/**
 * Between two blocks or rows, and inside a frame from its sides to what it holds.
 */
const GAP = 80;
/**
 * From the top of a frame down to the first thing in it. Each block counts it in its height and
 * again when it draws, so both must use the same number.
 */
const HEAD = 200;
const INK = '#111111';

/** Something with a frame of its own. `draw`: at this corner. */
type Block = { label: string; w: number; h: number; draw: (x: number, y: number) => BoardItem[] };

type Meeting = Pick<MeetingSummary, 'body' | 'promises'> & {
  title: string;
  plan: MeetingPlan;
  words: HostWords;
};

/** "Tue, Nov 3" */
const SHORT_DAY = { weekday: 'short', month: 'short', day: 'numeric' } as const;

/**
 * Blocks are measured before anything is placed, because the notes may only fill the height that
 * the blocks leave over. `draw` runs last, once the corner of each block is known.
 */
export function drawnMeeting(place: ItemPlace, { title, body, promises, plan, words }: Meeting): BoardItem[] {
  // What the plan leaves empty becomes no block, and so no empty frame either.
  const blocks = [
    ...(plan.flow ? [flowBlock(place, plan.flow, words)] : []),
    ...plan.charts.map((chart) => chartBlock(place, chart, words)),
    ...(plan.timeline.length > 0 ? [timelineBlock(place, plan.timeline, words)] : []),
  ];
  const { rows, height } = inRows(blocks);
  // The rows of blocks and one gap are taken off the height beforehand. Without blocks nothing is
  // taken off, and the notes have all of it down to the edge.
  const area: Area = {
    x: EDGE,
    y: TOP,
    w: worldWidth - 2 * EDGE,
    h: worldHeight - TOP - EDGE - (height > 0 ? height + GAP : 0),
  };
  // Parts that are missing drop out: with an owner and a day it reads "Ana: Send the plan" and the
  // day on a line of its own, without them just "Send the plan".
  const toDos = mergeNextSteps(body.nextSteps, promises).map(({ owner, text, due }) =>
    [owner && `${owner}: `, text, due && `\n${words.dayText(due, SHORT_DAY)}`].filter(Boolean).join(''),
  );
  const notes = columnsOfNotes(
    place,
    [
      { label: words.say('Decisions'), colour: 'green', notes: body.decisions },
      { label: words.say('To do'), colour: 'yellow', notes: toDos },
      { label: words.say('Open questions'), colour: 'blue', notes: body.openQuestions },
      { label: words.say('Risks'), colour: 'pink', notes: plan.risks.map(({ text }) => text) },
    ],
    area,
  );
  const heading = { text: title, size: 48, colour: INK } as const;
  // Counted from the height that the notes really took, not from what they were allowed, so the
  // blocks move up under a short list. Without notes they start at the top.
  let y = TOP + notes.height + (notes.height > 0 ? GAP : 0);
  const below = rows.flatMap((row) => {
    const top = y;
    y += row.h + GAP;
    let x = EDGE;
    return row.blocks.flatMap(({ label, w, h, draw }, index) => {
      const left = x;
      x += w + GAP;
      // Below zero, while what a block draws is numbered from 1: a frame always has a lower number
      // than its contents.
      const frame = newItem(place, 'frame', [left, top, w, h], -10 - index, { label, colour: null });
      return [frame, ...draw(left, top)];
    });
  });
  return [
    newItem(place, 'text', [EDGE, 80, 2800, 100], 1, heading),
    ...notes.frames,
    ...notes.notes.flat(),
    ...below,
  ];
}

/** From left to right, as many as fit. */
function inRows(blocks: readonly Block[]) {
  const rows: { blocks: Block[]; w: number; h: number }[] = [];
  for (const block of blocks) {
    // Only the last row is tried, which keeps the blocks in their order. A block wider than the
    // page still gets a row of its own, as the first one in a row is not measured.
    const row = rows.at(-1);
    if (row && row.w + GAP + block.w <= worldWidth - 2 * EDGE) {
      row.blocks.push(block);
      row.w += GAP + block.w;
      row.h = Math.max(row.h, block.h);
    } else rows.push({ blocks: [block], w: block.w, h: block.h });
  }
  // Gaps count only between rows: two of 500 and 600 make 1180, one has no gap, and none gives 0.
  return { rows, height: rows.reduce((sum, { h }) => sum + h, 0) + Math.max(0, rows.length - 1) * GAP };
}

const NODE = { w: 380, h: 160 };
const BETWEEN = { x: 180, y: 60 };

/** Each node stands to the right of those that lead to it. */
function flowBlock(
  place: ItemPlace,
  { nodes, edges }: NonNullable<MeetingPlan['flow']>,
  { say }: HostWords,
): Block {
  const layers = new Map(nodes.map(({ id }) => [id, 0]));
  const layerOf = (id: string) => layers.get(id) ?? 0;
  // Steps that lead in a circle would go on for ever.
  for (let round = 1; round < nodes.length; round++) {
    for (const { from, to } of edges) {
      // Edges come in any order, so one round may not be enough: with n2 to n3 listed before n1 to
      // n2, n3 reaches layer 1 in the first round and 2 in the second. The cap keeps a circle
      // within as many layers as there are nodes, and a node that leads to itself would only push
      // itself on.
      if (from !== to) layers.set(to, Math.max(layerOf(to), Math.min(layerOf(from) + 1, nodes.length - 1)));
    }
  }
  // Without gaps between them.
  const used = [...new Set(layers.values())].toSorted((one, other) => one - other);
  // Two nodes that lead to each other both end in layer 1 with none in layer 0. They become column
  // 0, not one with an empty column before it.
  const columns = used.map((layer) => nodes.filter(({ id }) => layerOf(id) === layer));
  const tallest = Math.max(...columns.map(({ length }) => length));
  const draw = (x: number, y: number): BoardItem[] => {
    const boxes = new Map(
      columns.flatMap((column, across) =>
        column.map(({ id }, down) => [
          id,
          {
            x: x + GAP + across * (NODE.w + BETWEEN.x),
            y: y + HEAD + down * (NODE.h + BETWEEN.y),
            column: across,
          },
        ]),
      ),
    );
    const shapes = nodes.flatMap(({ id, label }, index) => {
      const box = boxes.get(id);
      if (!box) return [];
      const look = { shape: 'rect', colour: INK, fill: 'purple', width: 3, text: label } as const;
      return newItem(place, 'shape', [box.x, box.y, NODE.w, NODE.h], index + 1, look);
    });
    const arrows = edges.flatMap(({ from, to }, index) => {
      const [a, b] = [boxes.get(from), boxes.get(to)];
      if (!a || !b || from === to) return [];
      const middle = NODE.h / 2;
      // To a later column an arrow runs from the right side to the left side. Back, or within one
      // column, it joins the bottom edges.
      const goesOn = b.column > a.column;
      const [start, end] = goesOn
        ? [
            { x: a.x + NODE.w, y: a.y + middle },
            { x: b.x, y: b.y + middle },
          ]
        : [
            { x: a.x + NODE.w / 2, y: a.y + NODE.h },
            { x: b.x + NODE.w / 2, y: b.y + NODE.h },
          ];
      const { x: left, y: top, w, h, rot } = lineBox(start, end);
      const look = { shape: 'arrow', colour: INK, fill: null, width: 3, text: '' } as const;
      // The four numbers hold no angle, so `rot` is put on the finished item. Without it a
      // slanting arrow would lie flat.
      return { ...newItem(place, 'shape', [left, top, w, h], nodes.length + index + 1, look), rot };
    });
    return [...shapes, ...arrows];
  };
  // Each column and each node brings the space after it, and the last one is taken off again:
  // three columns are 160 + 3 * 560 - 180 = 1660 wide.
  return {
    label: say('How it goes on'),
    w: 2 * GAP + columns.length * (NODE.w + BETWEEN.x) - BETWEEN.x,
    h: HEAD + tallest * (NODE.h + BETWEEN.y) + GAP - BETWEEN.y,
    draw,
  };
}

const BAR = { label: 420, longest: 900, value: 260, h: 56, gap: 24 };

function chartBlock(
  place: ItemPlace,
  { title, bars }: MeetingPlan['charts'][number],
  { numberText }: HostWords,
): Block {
  // At least 1, so that a chart of nothing but zeros does not divide by zero. Amounts below 1
  // therefore never fill the whole length.
  const highest = Math.max(...bars.map(({ value }) => value), 1);
  return {
    label: title,
    w: 2 * GAP + BAR.label + BAR.longest + BAR.value,
    h: HEAD + bars.length * (BAR.h + BAR.gap) + GAP - BAR.gap,
    draw: (x, y) =>
      bars.flatMap(({ label, value }, index) => {
        const top = y + HEAD + index * (BAR.h + BAR.gap);
        const left = x + GAP + BAR.label;
        // Each chart has its own scale: 3 beside 4 is 675 long beside 900. Even a zero gets 20, so
        // that its bar can be seen.
        const length = Math.max(20, Math.round((value / highest) * BAR.longest));
        const words = { size: 32, colour: INK } as const;
        const look = { shape: 'rect', colour: INK, fill: 'blue', width: 3, text: '' } as const;
        // Three items for each bar, hence the steps of three in their numbers: 1 to 3, then 4 to
        // 6. The amount stands right after the end of its bar, and `BAR.value` keeps room for it
        // behind the longest.
        return [
          newItem(place, 'text', [x + GAP, top, BAR.label - 20, BAR.h], 3 * index + 1, {
            ...words,
            text: label,
          }),
          newItem(place, 'shape', [left, top, length, BAR.h], 3 * index + 2, look),
          newItem(place, 'text', [left + length + 20, top, BAR.value - 20, BAR.h], 3 * index + 3, {
            ...words,
            text: numberText(value),
          }),
        ];
      }),
  };
}

const DAY = { w: 420, h: 320, dot: 40 };

function timelineBlock(
  place: ItemPlace,
  timeline: MeetingPlan['timeline'],
  { say, dayText }: HostWords,
): Block {
  // Days written as year, month, day sort by time when they are sorted as text. They stand at
  // equal distances, however far apart they are.
  const days = timeline.toSorted((one, other) => one.on.localeCompare(other.on));
  return {
    label: say('Days to remember'),
    w: 2 * GAP + days.length * DAY.w,
    h: HEAD + DAY.h + GAP,
    draw: (x, y) => {
      const line = y + HEAD + DAY.dot / 2;
      const from = x + GAP + DAY.dot / 2;
      // From the middle of the first dot to 200 beyond that of the last, so a single day has an
      // arrow too. This still ends inside the frame, as a day is 420 wide.
      const way = lineBox({ x: from, y: line }, { x: from + (days.length - 1) * DAY.w + 200, y: line });
      const look = { colour: INK, width: 3, text: '' } as const;
      return [
        newItem(place, 'shape', [way.x, way.y, way.w, way.h], 1, { ...look, shape: 'arrow', fill: null }),
        ...days.flatMap(({ on, label }, index) => {
          const left = x + GAP + index * DAY.w;
          return [
            newItem(place, 'shape', [left, y + HEAD, DAY.dot, DAY.dot], 2 * index + 2, {
              ...look,
              shape: 'ellipse',
              fill: 'orange',
            }),
            newItem(
              place,
              'text',
              [left, y + HEAD + DAY.dot + 30, DAY.w - 40, DAY.h - DAY.dot - 60],
              2 * index + 3,
              {
                text: `${dayText(on, SHORT_DAY)}\n${label}`,
                size: 32,
                colour: INK,
              },
            ),
          ];
        }),
      ];
    },
  };
}
