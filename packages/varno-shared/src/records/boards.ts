import type {
  BoardFormat,
  BoardRole,
  FrameColour,
  InkColour,
  InkTool,
  NoteColour,
  PersonKind,
  ReportFormat,
  ReportVisibility,
  ShapeKind,
  TextAlign,
  textSizes,
  VisitorMode,
} from '../vocabulary/boards.ts';

/** A part of a page as one person sees it: the board point in the top-left corner, and the zoom. */
export type BoardView = { pageId: string; x: number; y: number; z: number };

export type Board = {
  id: string;
  title: string;
  /** Null while people may still change it. */
  finished: BoardFinish | null;
  /** Only hosts may change items: `locked` for good, `frozen` for a moment of attention. */
  locked: boolean;
  frozen: boolean;
  /** Everyone who is not a host sees what the host sees. */
  followHost: boolean;
  /** Nobody learns who wrote what and whose pointer is whose. */
  namesHidden: boolean;
  visitorMode: VisitorMode;
  /** 0: no voting. */
  votesPerPerson: number;
  reportsVisibility: ReportVisibility;
  hostView: BoardView | null;
  timer: { endsAt: string } | null;
  limits: {
    /** Exported pictures name the product's website. */
    watermark: boolean;
    website: string;
    /** Null: as many as one likes. */
    tvsPerBoard: number | null;
  };
  /** The assistant laid it out, and nobody has approved it yet. */
  draft: boolean;
  /** That draft was made from a chat, not from a meeting. */
  fromChat: boolean;
  /** That draft is made up, as there was no AI engine. It cannot be shared. */
  sample: boolean;
  /** The conversation that gets the board as a PDF when it is finished. */
  finishTo: { name: string; conversationId: string } | null;
  finishToHasGuests: boolean;
  /** Until the board finishes by itself. */
  minutesLeft: number | null;
};

export type BoardFinish = {
  pdfWanted: boolean;
  pdfPosted: boolean;
  pdfProblem: 'no_room' | 'no_place' | null;
};

export type BoardPageInfo = {
  id: string;
  /** May be empty. */
  title: string;
  /** Pages are numbered from 0 without gaps. */
  position: number;
};

export type BoardPerson = {
  id: string;
  name: string;
  role: BoardRole;
  kind: PersonKind;
  /** Connected now. */
  present: boolean;
  /** This is the reader. */
  me: boolean;
  /** Number of their colour, see `PEOPLE_PALETTE`. */
  colour: number;
};

export type BoardMe = { personId: string; role: BoardRole; kind: PersonKind };

/** GET /api/j/{key}/snapshot */
export type BoardSnapshot = {
  board: Board;
  pages: BoardPageInfo[];
  /** Also the deleted ones, which can be restored. */
  items: BoardItem[];
  people: BoardPerson[];
  me: BoardMe;
  /** The number of the last change that it holds. */
  seq: number;
  /** Keys of the reader's latest batches that it holds. */
  received: string[];
};

/** The optional format of notes, texts and shapes; what is missing is as usual for the kind. */
export type TextFormat = {
  b?: true;
  i?: true;
  u?: true;
  align?: TextAlign;
  /** A fixed size in board units; otherwise the text fills its box. */
  size?: number;
};

export type NoteData = {
  text: string;
  colour: NoteColour;
  /** How many each person gave, by their ids. */
  votes: Record<string, number>;
  /** The line of a card with numbers that it is about. */
  pin: { itemId: string; rowKey: string } | null;
  fmt?: TextFormat | null;
};
export type TextData = {
  text: string;
  size: (typeof textSizes)[number];
  colour: InkColour;
  fmt?: TextFormat | null;
};
export type InkData = {
  tool: InkTool;
  colour: InkColour;
  width: number;
  /** x, y and pressure (0 to 1) of each point, from the item's corner. */
  points: number[];
};
export type ShapeData = {
  shape: ShapeKind;
  colour: InkColour;
  fill: NoteColour | null;
  width: number;
  text: string;
  fmt?: TextFormat | null;
};
export type ImageData = { fileId: string; name: string };
export type FileData = { fileId: string; name: string; kind: string; size: number };
export type FrameData = { label: string; colour: FrameColour | null };

export type ReportRow = {
  key: string;
  cells: (string | number | null)[];
  total?: true;
};
export type ReportSnapshot = { asOf: string; at: string; by: string | null; rows: ReportRow[] };
/** Compares two columns; in the `income` lines more is better. */
export type ReportStatus = { plan: number; actual: number; tolerancePct: number; income: string[] };
/** Where the table lies in an uploaded sheet. */
export type ReportLayout = {
  headerRow: number;
  sheet: string | null;
  label: string;
  plan: string | null;
  actual: string | null;
  extra: string[];
};
export type ReportData = {
  title: string;
  /** The day that the numbers are of: `2026-03-31`. */
  asOf: string;
  visibility: ReportVisibility;
  source: { kind: 'typed' } | { kind: 'upload' };
  columns: { name: string; format: ReportFormat }[];
  rows: ReportRow[];
  status: ReportStatus | null;
  layout: ReportLayout | null;
  fileId: string | null;
  fileName: string | null;
  /** Newest first; `kept` are those that somebody chose to keep. */
  history: ReportSnapshot[];
  kept: ReportSnapshot[];
};
/** What people get of a card whose numbers are not for them. */
type LockedReportData = { title: string; locked: true };

export type ItemDataByKind = {
  note: NoteData;
  text: TextData;
  ink: InkData;
  shape: ShapeData;
  image: ImageData;
  file: FileData;
  report: ReportData | LockedReportData;
  frame: FrameData;
};

/** Where an item lies. It turns by `rot` degrees about the middle of its box. */
export type ItemBox = { x: number; y: number; w: number; h: number; rot: number };

type ItemFrame = ItemBox & {
  id: string;
  pageId: string;
  /** What is higher lies on top; between equals, the id decides. */
  z: number;
  /** The frame that holds it. */
  groupId: string | null;
  createdBy: string;
  deleted: boolean;
};

export type ItemOf<Kind extends keyof ItemDataByKind> = ItemFrame & {
  kind: Kind;
  data: ItemDataByKind[Kind];
};
export type BoardItem = { [Kind in keyof ItemDataByKind]: ItemOf<Kind> }[keyof ItemDataByKind];

export type ItemPatch = Partial<
  Pick<ItemFrame, 'x' | 'y' | 'w' | 'h' | 'rot' | 'z' | 'pageId' | 'groupId'> & {
    /** Its members replace those of the item's data. */
    data: Record<string, unknown>;
  }
>;

/** One change of a board. */
export type BoardOp =
  | { type: 'add'; item: BoardItem }
  | {
      type: 'update';
      id: string;
      patch: ItemPatch;
      /** With a text: the one that its writer saw there. What others have written since stays. */
      over?: string | undefined;
    }
  | { type: 'delete' | 'restore' | 'ungroup'; ids: string[] }
  | { type: 'move'; ids: string[]; dx: number; dy: number }
  | { type: 'group'; frameId: string; ids: string[] }
  | { type: 'vote'; id: string; delta: 1 | -1 }
  | { type: 'page_add'; page: { id: string; title: string } }
  | { type: 'page_rename'; id: string; title: string }
  | { type: 'page_move'; id: string; position: number }
  | { type: 'page_delete'; id: string };

/** Points of a stroke that is being drawn, in board units of the page. */
export type LiveInk = {
  /** The item that it will be. */
  id: string;
  pageId: string;
  tool: InkTool;
  colour: InkColour;
  width: number;
  /** Those since the last time. */
  points: number[];
  done: boolean;
};

/** POST /api/j/{key}/live: what a person does right now. Only what changed. */
export type BoardPresence = {
  cursor?: { pageId: string; x: number; y: number };
  ink?: LiveInk;
  view?: BoardView;
  /** Whom they follow. */
  follow?: string | null;
};

export type LiveNews = { type: 'live'; personId: string } & Omit<BoardPresence, 'follow'>;

/** What the stream of a board tells. */
export type BoardEvent =
  | {
      type: 'op';
      seq: number;
      personId: string;
      op: BoardOp;
      /** Of the batch that it came with. */
      key: string;
    }
  | { type: 'board'; board: Board }
  | { type: 'people'; people: BoardPerson[] }
  /** The reader was taken off the board, or the board was deleted. */
  | { type: 'removed'; deleted: boolean }
  /** How many people follow the reader. */
  | { type: 'followers'; count: number }
  | LiveNews;

/** POST /boards/{id}/open */
export type OpenedBoard = {
  /** Opens the paths under `/api/j/`. */
  key: string;
  boardId: string;
};

/** POST /api/j/join */
export type JoinedBoard = { key: string; board: { id: string } };

/** POST /api/j/tv/start: a screen shows the code, and asks with the key what came of it. */
export type TvPairing = { pairKey: string; pairCode: string };
/** GET /api/j/tv/{pairKey}. `key` opens the board that somebody put there. */
export type TvState = { state: 'waiting'; key: null } | { state: 'joined'; key: string; boardId: string };

/** POST /api/j/{key}/files */
export type BoardUpload = { fileId: string; name: string };

/** GET /boards */
export type BoardList = { boards: BoardSummary[]; limits: BoardLimits };
/** `openBoards`: how many may be open at once; null: as many as one likes. */
export type BoardLimits = { openBoards: number | null };

export type BoardSummary = {
  id: string;
  title: string;
  format: BoardFormat;
  finished: boolean;
  finishedAt: string | null;
  finishedByName: string | null;
  /** The assistant made it from a meeting. It does not count against the limit. */
  fromMeeting: boolean;
  /** On the board right now. */
  peopleNow: number;
  updatedAt: string;
  /** Only the reader sees it yet. */
  draft: boolean;
  /** The reader may delete it. */
  canManage: boolean;
  /** The conversation that gets the board as a PDF. */
  place: { name: string; conversationId: string } | null;
} & BoardFinish;

/** POST /boards/{id}/share: how people without an account come to the board. */
export type BoardShareState = {
  code: string | null;
  /** Where people type the code. */
  joinUrl: string;
  codeExpiresAt: string | null;
  link: string | null;
};

/** GET /boards/{id}/links: a note that stands for a ticket or a task. */
export type BoardLink = {
  itemId: string;
  kind: 'ticket' | 'task';
  done: boolean;
  /** The reader may change that. */
  canTick: boolean;
  /** Inside the app, or the CRM's page of a task there. */
  url: string | null;
};
