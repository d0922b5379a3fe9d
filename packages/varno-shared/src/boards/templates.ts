/** What a board can start from. Its texts are English here; a new board gets them in the language of who makes it. */
import type { BoardFormat, FrameColour } from '../vocabulary/boards.ts';
import { type Word, wordKey } from '../words.ts';

/** In board units. A frame has a label, a text its words. */
export type TemplateItem = { x: number; y: number; w: number; h: number } & (
  | {
      /**
       * Decides which words an item carries: templateWords reads the label of a frame and the text
       * of anything else.
       */
      kind: 'frame';
      label: Word;
      /** Stands behind the label: one of many alike. */
      number?: number;
      /**
       * Set for desks and chalkboards; templateColumns leaves it out.
       */
      colour?: FrameColour;
    }
  | { kind: 'text'; text: Word }
);

export type BoardTemplate = {
  /**
   * Worded apart from boardFormatLabels, so the two can differ: "Strategic planning" here is
   * "Strategic discussion" there.
   */
  name: Word;
  /**
   * Like the name, this is not among the words that templateWords returns, which come from the
   * pages alone.
   */
  about: Word;
  /**
   * Items may be empty, as on the blank board and both calendar pages, but a page still needs its
   * title.
   */
  pages: readonly { title: Word; items: readonly TemplateItem[] }[];
};

/** One tall frame beside the other. */
function templateColumns(
  labels: readonly Word[],
  width: number,
  gap: number,
  top = 200,
  height = 4400,
): TemplateItem[] {
  // Each column starts one width and one gap after the one before. Five columns of 1500 with a gap
  // of 50 start at 100, 1650, 3200, 4750 and 6300, and the last ends at 7800. More labels or wider
  // columns push that edge further right, since nothing here limits the total.
  return labels.map((label, place) => ({
    kind: 'frame',
    label,
    x: 100 + place * (width + gap),
    y: top,
    w: width,
    h: height,
  }));
}

/**
 * With six in a row this makes four rows. The last starts at 1500 + 3 * 870 = 4110 and ends at
 * 4900, so a fifth row would reach down to 5770.
 */
const DESKS = 24;
const DESKS_IN_A_ROW = 6;

/**
 * Fills row by row from the left: the remainder picks the column, the whole quotient the row.
 * Place 7 becomes desk 8, in the second column of the second row, at x 1400 and y 2370. Steps of
 * 1300 and 870 leave gaps of 100 across and 80 down. The number is kept apart from the label, so
 * that all desks share one word to translate.
 */
const desks = Array.from(
  { length: DESKS },
  (_, place): TemplateItem => ({
    kind: 'frame',
    label: wordKey('Desk'),
    number: place + 1,
    colour: 'orange',
    x: 100 + (place % DESKS_IN_A_ROW) * 1300,
    y: 1500 + Math.floor(place / DESKS_IN_A_ROW) * 870,
    w: 1200,
    h: 790,
  }),
);

/**
 * Ends at y 1300, which leaves 200 above the first row of desks. Changing the height means moving
 * the desks too.
 */
const chalkboard = (label: Word, x: number, w: number): TemplateItem => ({
  kind: 'frame',
  label,
  colour: 'chalk',
  x,
  y: 100,
  w,
  h: 1200,
});

/**
 * The Record type demands an entry for every format, so a new format does not compile until it has
 * a template. Positions are worked out by hand: the text above the kanban columns ends at 140 and
 * the columns start at 200, while the warm-up text ends at 160 and its columns start at 260. The
 * three chalkboards end at 3800, 5850 and 7800, with 50 between neighbours.
 */
export const boardTemplates: Readonly<Record<BoardFormat, BoardTemplate>> = {
  blank: {
    name: wordKey('Blank board'),
    about: wordKey('An empty page to start from.'),
    pages: [{ title: wordKey('Page 1'), items: [] }],
  },
  minutes: {
    name: wordKey('Meeting minutes'),
    about: wordKey('Attendees, agenda, decisions, action items and the next meeting, in columns.'),
    pages: [
      {
        title: wordKey('Minutes'),
        items: templateColumns(
          [
            wordKey('Attendees'),
            wordKey('Agenda'),
            wordKey('Decisions'),
            wordKey('Action items'),
            wordKey('Next meeting'),
          ],
          1500,
          50,
          100,
          4700,
        ),
      },
    ],
  },
  retro: {
    name: wordKey('Retrospective'),
    about: wordKey('Look back together: what went well, what could be better, ideas and actions.'),
    pages: [
      {
        title: wordKey('Retrospective'),
        items: templateColumns(
          [wordKey('What went well'), wordKey('What could be better'), wordKey('Ideas'), wordKey('Actions')],
          1850,
          100,
          100,
          4700,
        ),
      },
    ],
  },
  kanban: {
    name: wordKey('Kanban'),
    about: wordKey('Move work from to do, to doing, to done.'),
    pages: [
      {
        title: wordKey('Kanban'),
        items: [
          { kind: 'text', text: wordKey('Our work'), x: 100, y: 60, w: 1600, h: 80 },
          ...templateColumns([wordKey('To do'), wordKey('Doing'), wordKey('Done')], 2400, 100, 200, 4600),
        ],
      },
    ],
  },
  strategic: {
    name: wordKey('Strategic planning'),
    about: wordKey(
      'Where we are, where we want to be, what stands in the way, what we will do, and who and when.',
    ),
    pages: [
      {
        title: wordKey('Plan'),
        items: templateColumns(
          [
            wordKey('Where we are'),
            wordKey('Where we want to be'),
            wordKey('What stands in the way'),
            wordKey('What we will do'),
            wordKey('Who and when'),
          ],
          1500,
          50,
          100,
          4700,
        ),
      },
    ],
  },
  warmup: {
    name: wordKey('Warm-up'),
    about: wordKey('A question for everyone to start with, plus ideas, questions and a parking lot.'),
    pages: [
      {
        title: wordKey('Warm-up'),
        items: [
          { kind: 'text', text: wordKey("Today's question"), x: 100, y: 60, w: 3000, h: 100 },
          ...templateColumns(
            [wordKey('Ideas'), wordKey('Questions'), wordKey('Parking lot')],
            2400,
            100,
            260,
            4600,
          ),
        ],
      },
    ],
  },
  calendar: {
    name: wordKey('Calendar'),
    about: wordKey('A month to plan on, one box for each day, and a page for the week.'),
    // Their boxes depend on the day and the language.
    pages: [
      { title: wordKey('Month'), items: [] },
      { title: wordKey('Week'), items: [] },
    ],
  },
  classroom: {
    name: wordKey('Classroom'),
    about: wordKey('A chalkboard for the lesson and a desk for each student.'),
    pages: [
      {
        title: wordKey('Classroom'),
        items: [
          chalkboard(wordKey("Today's lesson"), 100, 3700),
          chalkboard(wordKey('Learning goals'), 3850, 2000),
          chalkboard(wordKey('Homework'), 5900, 1900),
          ...desks,
        ],
      },
      {
        title: wordKey('Practice'),
        items: templateColumns(
          [wordKey('Example'), wordKey('Try it together'), wordKey('Try it yourself')],
          2500,
          100,
          100,
          4700,
        ),
      },
    ],
  },
};

/** In lists, and the name of a new board until somebody gives it another. */
export const boardFormatLabels: Readonly<Record<BoardFormat, Word>> = {
  blank: wordKey('Blank'),
  minutes: wordKey('Meeting minutes'),
  retro: wordKey('Retrospective'),
  kanban: wordKey('Kanban'),
  strategic: wordKey('Strategic discussion'),
  warmup: wordKey('Warm-up'),
  calendar: wordKey('Calendar'),
  classroom: wordKey('Classroom'),
};

/** Everything that a new board of the format has written on it. */
export function templateWords(format: BoardFormat): Word[] {
  // Goes page by page, the title before its items. Desk numbers are left out, as they are not
  // words.
  const words = boardTemplates[format].pages.flatMap(({ title, items }) => [
    title,
    ...items.map((item) => (item.kind === 'frame' ? item.label : item.text)),
  ]);
  // A Set keeps each value once, in the order first met, so a word used as a title and again on a
  // frame is listed once.
  return [...new Set(words)];
}
