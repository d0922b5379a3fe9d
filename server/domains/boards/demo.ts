/** Three boards of the demo company. Their addresses stay the same, so that one finds them: `/app/lumra/{id}`. */

import { get, sql, write } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { makeDemoFile } from '#server/domains/tickets/public/demo-files.ts';
import { asReportRow } from '#shared/boards/reading/report-table.ts';
import type { BoardItem, ItemOf, ReportData } from '#shared/records/boards.ts';
import { type NoteColour, SAMPLE_BOARD_TITLE } from '#shared/vocabulary/boards.ts';
import { itemsWhere } from './boards.ts';
import { keepItem } from './changes.ts';
import { linkNote } from './links.ts';
import { busyWall, type ItemPlace, newItem } from './public/busy-wall.ts';
import { makeBoard } from './public/make-board.ts';

/**
 * Takes a single digit: the last group holds eleven zeros and needs twelve characters, so
 * demoId(1) ends in 000000000001, and a number such as 10 would make the id one character too
 * long.
 */
const demoId = (number: number) => `b0a2d000-0000-4000-8000-00000000000${number}`;
const JOBS = demoId(1);
const NUMBERS = demoId(2);
const WALL = demoId(3);
const DRAFT = demoId(4);
const SAMPLE = demoId(5);

/**
 * Writes every board under its fixed id, with Nora of the demo team as host. The items are handed
 * over as functions, since they can be made only once makeBoard knows the place they belong to.
 * The picture is left out here and put in by `addDemoPicture`, which finds its board by the same
 * id.
 */
export function writeDemoBoards(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const common = { organizationId, hostId: idOf('Nora') };
  const page = (title: string, items: (place: ItemPlace) => BoardItem[]) => [{ title, items }];
  makeBoard({
    ...common,
    id: JOBS,
    title: 'Jobs this week',
    format: 'kanban',
    fromChat: true,
    pages: page('Kanban', jobs),
  });
  // Comes after makeBoard, since it reads the notes back from the stored board. The tickets have
  // to be there by now too, or the notes stay without a link.
  linkJobs(organizationId);
  makeBoard({
    ...common,
    id: NUMBERS,
    title: 'Bathroom, Mill Lane 4',
    format: 'blank',
    pages: page('Plan', bathroom),
  });
  makeBoard({
    ...common,
    id: WALL,
    title: 'The big planning wall',
    format: 'blank',
    pages: page('Week', (place) => busyWall(place, 3000)),
  });
  // As the assistant leaves them: one that it laid out from a chat, and one that it made up.
  const draft = { ...common, format: 'blank', fromChat: true, draftOf: common.hostId } as const;
  // With `draftOf` set to the host, Nora alone sees this board until she approves it.
  makeBoard({ ...draft, id: DRAFT, title: 'Winter check-ups', pages: page('Plan', checkUps) });
  const title = `${SAMPLE_BOARD_TITLE}: Winter check-ups`;
  // Has the same items as the draft above, made anew for its own page. As a sample it cannot be
  // approved, so it stays with Nora.
  makeBoard({ ...draft, id: SAMPLE, sample: true, title, pages: page('Plan', checkUps) });
}

const CHECK_UPS = [
  'Ring everyone whose boiler is older than ten years',
  'Two visits a day, Mill Lane first',
  'Order filters before the rush',
];

/**
 * The heading has number 1, so the notes go on from 2. They start at x 100, 600 and 1100, and at a
 * width of 440 that leaves 60 between them.
 */
const checkUps = (place: ItemPlace): BoardItem[] => [
  newItem(place, 'text', [100, 60, 1600, 80], 1, { text: 'Winter check-ups', size: 48, colour: '#111111' }),
  ...CHECK_UPS.map((text, index) =>
    newItem(place, 'note', [100 + index * 500, 200, 440, 440], index + 2, {
      text,
      colour: 'blue',
      votes: {},
      pin: null,
    }),
  ),
];

/**
 * The label and the colour come first, and whatever follows is a note. A text that is also a key
 * in TICKETS has to be spelled the same in both places, or its note loses its link.
 */
const COLUMNS: readonly [label: string, colour: NoteColour, ...notes: string[]][] = [
  [
    'To do',
    'yellow',
    'Boiler service at Voss & Partner',
    'Quote for the bathroom in Mill Lane',
    'Order two gas valves',
    'Radiators on the upper floor stay cold',
    'New thermostat for the school',
  ],
  ['Doing', 'blue', 'Drain in Harbour Street 30', 'Joint behind the plinth'],
  ['Done', 'green', 'Water softener refilled', 'Flue test', 'Keys back to Mrs Ashworth'],
];

/** What is asked for in a ticket, by its subject. */
const TICKETS: Readonly<Record<string, string>> = {
  'Boiler service at Voss & Partner': 'Boiler service at Voss & Partner',
  'Quote for the bathroom in Mill Lane': 'Quote for the bathroom refit',
};

/**
 * Looks for a ticket of this organization with the subject that TICKETS gives for the text of a
 * note. Where none is found the note is left as it is, so the board can also be written without
 * tickets. Each link is a write of its own.
 */
function linkJobs(organizationId: string): void {
  for (const note of itemsWhere(JOBS, sql`kind = 'note'`) as ItemOf<'note'>[]) {
    const ticket = get<{ id: string }>(
      sql`select id from tickets
          where organizationId = ${organizationId} and subject = ${TICKETS[note.data.text]}`,
    );
    if (ticket) write(() => linkNote(JOBS, note.id, { ticketId: ticket.id }));
  }
}

function jobs(place: ItemPlace): BoardItem[] {
  const heading = { text: 'Our work', size: 48, colour: '#111111' } as const;
  return [
    newItem(place, 'text', [100, 60, 1600, 80], 1, heading),
    ...COLUMNS.flatMap(([label, colour, ...notes], column) => {
      // Frames start at 100, 2600 and 5100. Each is 2400 wide, which leaves 100 between them.
      const x = 100 + column * 2500;
      // Frames get -1, -2 and -3, and so keep clear of the heading and the notes, whose numbers
      // are above zero.
      const frame = newItem(place, 'frame', [x, 200, 2400, 4600], -column - 1, { label, colour: null });
      // Three notes to a row. The fifth note of the first column has index 4, so it lies in the
      // second row and second place: x 100 + 120 + 740 = 960, y 420 + 760 = 1180. The frame is
      // made first because each note takes its id.
      const inFrame = notes.map((text, index) =>
        newItem(
          place,
          'note',
          [x + 120 + (index % 3) * 740, 420 + Math.floor(index / 3) * 760, 680, 680],
          index + 2,
          { text, colour, votes: {}, pin: null },
          frame.id,
        ),
      );
      return [frame, ...inFrame];
    }),
  ];
}

const PICTURE = 'radiators.jpg';

/**
 * The totals are typed in and not added up: 1190 + 980 + 640 = 2810 and 1240 + 1130 + 560 = 2930.
 * Whoever changes a row has to change the last one as well. In `status`, 1 and 2 are places in
 * `columns`, counted from 0.
 */
const COSTS: ReportData = {
  title: 'Costs of the bathroom',
  asOf: '2026-12-18',
  visibility: 'members',
  source: { kind: 'typed' },
  columns: [
    { name: 'What', format: 'text' },
    { name: 'Plan', format: 'money' },
    { name: 'Actual', format: 'money' },
  ],
  rows: [
    asReportRow('Tiles', [1190, 1240]),
    asReportRow('Shower', [980, 1130]),
    asReportRow('Drain', [640, 560]),
    asReportRow('Total', [2810, 2930]),
  ],
  status: { plan: 1, actual: 2, tolerancePct: 5, income: [] },
  layout: null,
  fileId: null,
  fileName: null,
  history: [
    {
      asOf: '2026-12-11',
      at: '2026-12-11T16:00:00.000Z',
      by: null,
      rows: [asReportRow('Shower', [980, 1010])],
    },
  ],
  kept: [],
};

function bathroom(place: ItemPlace): BoardItem[] {
  // Made before the list, because the pins of the notes need its id.
  const report = newItem(place, 'report', [1700, 700, 1000, 620], 2, COSTS);
  const note = (text: string, colour: NoteColour, rowKey?: string) =>
    ({ text, colour, votes: {}, pin: rowKey ? { itemId: report.id, rowKey } : null }) as const;
  return [
    // Its file comes later, see `addDemoPicture`.
    newItem(place, 'image', [300, 700, 1200, 675], 1, { fileId: '', name: PICTURE }),
    report,
    newItem(
      place,
      'note',
      [3000, 700, 400, 400],
      3,
      note('The tray is dearer than we thought. Ask for the standard one?', 'pink', 'shower'),
    ),
    newItem(place, 'note', [3000, 1160, 400, 400], 4, note('The old drain could stay', 'green', 'drain')),
    newItem(place, 'text', [300, 500, 900, 120], 5, {
      text: 'Before and after',
      size: 48,
      colour: '#111111',
    }),
  ];
}

/**
 * Does nothing if the board is not there. The file is made and stored before the write begins,
 * since the callback of a write does not wait for anything.
 */
export async function addDemoPicture(): Promise<void> {
  const place = get<{ organizationId: string }>(sql`select organizationId from boards where id = ${NUMBERS}`);
  if (!place) return;
  const file = await addFile([await makeDemoFile(PICTURE)], { ...place, name: PICTURE, uploadedById: null });
  // The item gets its file and the file its carrier in one write, so neither is stored without the
  // other.
  write(() => {
    for (const item of itemsWhere(NUMBERS, sql`kind = 'image'`) as ItemOf<'image'>[]) {
      keepItem(NUMBERS, { ...item, data: { ...item.data, fileId: file.id } });
      carryFiles([file.id], { area: 'boards', placeId: NUMBERS, id: item.id });
    }
  });
}
