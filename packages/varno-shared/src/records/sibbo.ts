/** Sibbo's answers, and what it proposes to do. */
import type { SibboChatRequest } from '../rules/sibbo.ts';
import type { ActionEdit, ActionKind } from '../rules/sibbo-actions.ts';
import type { LookupArgs, LookupData, LookupTool, NamedRef } from '../rules/sibbo-lookups.ts';
import type {
  ActionFailure,
  ActionState,
  ClientType,
  MemoryKind,
  MemorySource,
  SibboAsk,
  SibboMood,
} from '../vocabulary/sibbo.ts';
import type { ReceiptLine } from '../vocabulary/sibbo-week.ts';
import type { AfterSending, Priority, TicketStatus } from '../vocabulary/tickets.ts';
import type { FileInfo } from './files.ts';
import type { NamedPerson } from './people.ts';
import type { VavadoHours } from './settings.ts';

/** GET /sibbo */
export type SibboStatus = {
  /** Sibbo is there for the person. Whether they have allowed it to work is another matter. */
  available: boolean;
  /** It looks things up, proposes and remembers. */
  agent: boolean;
  /** The person may see money; meetings are remembered. */
  abilities: { money: boolean; meetings: boolean };
  vavado: { hours: VavadoHours | null; timeZone: string | null };
};

type TicketName = { id: string; number: number; subject: string };
type Named = { name: string };
type CrmTotals = {
  currency: string;
  subtotalMinor: number;
  taxes: { label: string; amountMinor: number }[];
  totalMinor: number;
};
type CrmLine = { description: string; quantity: number; unitPriceMinor: number };
type SentFile = { name: string; gone: boolean };

/** What each card shows. What it does not show does not happen. */
export type ActionCards = {
  'ticket.update': {
    tickets: TicketName[];
    set: {
      priority?: Priority;
      /** Null takes it out of its category. */
      category?: Named | null;
      /** Null takes it off whoever has it. */
      assignee?: NamedPerson | null;
      status?: TicketStatus;
    };
  };
  /** `to`: the address that it goes to, which a customer's e-mail may name. `then`: what becomes of the ticket. */
  'ticket.reply': {
    ticket: TicketName;
    toName: string | null;
    /** Null in live chats and the maker's other apps. */
    to: string | null;
    body: string;
    then: AfterSending;
    /** It is the draft that waited on the ticket. */
    isDraft: boolean;
  };
  'email.new': {
    toName: string | null;
    to: string;
    from: string;
    subject: string;
    body: string;
    invoice: { number: string } | null;
  };
  'ticket.reminder': { ticket: TicketName; at: string };
  'crm.task': { title: string; dueOn: string | null; client: Named | null; notes: string | null };
  'crm.note': { client: Named; body: string };
  'crm.appointment': {
    title: string;
    start: string;
    minutes: number;
    client: Named | null;
    video: boolean;
    clash: { title: string; start: string } | null;
    /** It leaves once the appointment is booked, with its time. */
    reply: { ticket: TicketName; toName: string | null; to: string | null; body: string } | null;
  };
  'crm.invoice': {
    client: Named;
    lines: CrmLine[];
    totals: CrmTotals | null;
    dueDays: number | null;
    /** On the invoice itself. */
    notes: string | null;
    send: boolean;
    message: string | null;
  };
  'crm.quote': {
    client: Named;
    lines: CrmLine[];
    totals: CrmTotals | null;
    validDays: number | null;
    notes: string | null;
  };
  /** `from`: the ticket whose customer it is, and whose address the client gets. */
  'crm.client': {
    name: string;
    clientKind: 'business' | 'person';
    from: { number: number; email: string | null } | null;
  };
  'board.from_meeting': { meetingId: string };
  'board.make': {
    title: string;
    parts: (
      | { kind: 'calendar'; heading: string; day?: string | null }
      | { kind: 'tasks'; heading: string }
      | { kind: 'tickets'; heading: string; count: number | null; words: string | null }
      | { kind: 'list'; heading: string; items: string[] }
    )[];
  };
  'file.send': {
    file: SentFile;
    toName: string | null;
    to: string;
    from: string;
    subject: string;
    body: string;
  };
  'file.reply': {
    file: SentFile;
    ticket: TicketName;
    toName: string | null;
    to: string | null;
    body: string;
    then: AfterSending;
  };
  'file.to_crm': { file: SentFile; client: Named };
  'memory.save': {
    about: { kind: 'client'; client: Named } | { kind: 'me' };
    memoryKind: MemoryKind;
    text: string;
  };
  'memory.sorted': { client: Named; text: string };
  'crm.client_type': { client: Named; type: ClientType | null };
  'crm.contact': { client: Named; phone: string | null; email: string | null };
  'team.nickname': {
    who: { kind: 'me' } | { kind: 'teammate'; name: string };
    nickname: string | null;
    current: string | null;
  };
};
export type ActionCard<Kind extends ActionKind = ActionKind> = {
  [Each in Kind]: { kind: Each } & ActionCards[Each];
}[Kind];

/** `reason`: a sentence for the person. */
export type SkippedByAction = { id: string; number: number | null; reason: string };

/** What came of it. */
export type ActionResult = {
  /** How many tickets were changed, and which. */
  changed?: number;
  tickets?: TicketName[];
  skipped?: SkippedByAction[];
  /** When its e-mail goes. */
  sendsAt?: string;
  /**
   * How its e-mail stands: GET /sibbo/agent/actions/{id} tells it anew. `taken_back`: somebody stopped it before it went.
   * `failed`: no mail server took it.
   */
  email?: 'waiting' | 'sent' | 'taken_back' | 'failed';
  /** After Undo: its words wait as a draft. Otherwise the page puts those of a reply back into the ticket's reply box. */
  keptAsDraft?: boolean;
  /** After Undo: what somebody had changed since, and so stays as they left it. */
  leftAlone?: SkippedByAction[];
  emailed?: boolean;
  number?: string;
  crmUrl?: string;
  boardId?: string;
};

/** Something that Sibbo proposes. It happens only when the person says so. */
export type SibboAction<Kind extends ActionKind = ActionKind> = {
  [Each in Kind]: {
    id: string;
    kind: Each;
    status: ActionState;
    card: ActionCard<Each>;
    result: ActionResult | null;
    /** It was pressed, and another server gave no answer: it may be done there. Pressed again, it happens once. */
    mayBeDone?: true;
    /** Null where it cannot be undone. */
    undoUntil: string | null;
    failure: ActionFailure | null;
    /** The same for all changes of tickets in one answer. */
    batchId: string | null;
    createdAt: string;
    doneAt: string | null;
    /** What it spares the person. */
    minutesSaved: number;
  };
}[Kind];

/** PATCH /sibbo/agent/actions/{id} */
export type { ActionEdit };

/** What a look-up found, for the person to see. */
export type AnswerCard<Tool extends LookupTool = LookupTool> = {
  [Each in Tool]: {
    tool: Each;
    lookupId: string;
    data: LookupData<Each>;
  } & (Each extends 'tickets.search'
    ? { search?: Pick<LookupArgs<'tickets.search'>, 'view' | 'words' | 'clientId'> }
    : Each extends 'meetings.search'
      ? { meetings?: FoundMeeting[] }
      : unknown);
}[Tool];

/** A meeting in which something was found. */
export type FoundMeeting = {
  meetingId: string;
  on: string;
  text: string;
  /** Where its summary was posted. */
  place: string | null;
  clients: string[];
  /** The person can open its summary. */
  mine: boolean;
};

export type AnswerSource = {
  kind: 'ticket' | 'client' | 'invoice' | 'task' | 'meeting' | 'promise' | 'file';
  id: string;
  label: string;
  /** A path of the app, made by the server. */
  url: string | null;
  /** Of a meeting, which has no name: its day. */
  on?: string;
};

/** Something that Sibbo keeps in mind. */
export type NoticedMemory = {
  id: string;
  about: { kind: 'me' } | { kind: 'client'; client: NamedRef };
  memoryKind: MemoryKind;
  text: string;
};

/** POST /sibbo/agent/chat */
export type SibboAnswer = {
  answer: {
    text: string;
    ideas: { title: string; detail: string }[];
    numbers: { said: string; working: string; answer: string; ok: boolean }[];
    followUps: string[];
    mood: SibboMood;
    /** Some of it is made up, as there is no AI engine. */
    sample: boolean;
  };
  actions: SibboAction[];
  cards: AnswerCard[];
  sources: AnswerSource[];
  noticed?: NoticedMemory[];
  /** Why some of what Sibbo wanted to propose is missing among the actions, each reason once. */
  missing: ActionFailure[];
};

/** The ticket for which a reply was asked. */
export type AskedTicket = { id: string; number: number; customer: string | null };

export type SavedTurn =
  /** `failed`: there was no answer, and the person can ask again. */
  | {
      from: 'person';
      ask?: SibboAsk;
      text: string;
      about?: SibboChatRequest['about'];
      ticket?: AskedTicket;
      failed?: true;
    }
  /** `actions`: as they stand now, without those that nobody wanted. */
  | { from: 'sibbo'; text: string; sample: boolean; actions: SibboAction[] };

/** GET /sibbo/agent/chats/{id}, oldest first. `answering`: Sibbo is still at work on the last question. */
export type SavedChat = { id: string; turns: SavedTurn[]; answering: boolean };

/** GET /sibbo/agent/chats, the latest first. `ask` and `first`: how it began. */
export type SavedChatLine = {
  id: string;
  ask: SibboAsk;
  first: string;
  ticket?: AskedTicket;
  lastAt: string;
  answering: boolean;
};

/** POST /sibbo/chat */
export type SimpleAnswer = Pick<SibboAnswer, 'answer'>;

/** GET /sibbo/agent/sprint: the tickets that wait for the person, in the order in which they are best answered. */
export type InboxSprint = {
  tickets: { id: string; customer: string | null; category: string | null; preview: string }[];
};

/** GET /sibbo/agent/receipt: what Sibbo did for the person in one week. */
export type SibboReceipt = {
  /** Its first and its last day. */
  week: { from: string; to: string };
  lines: { line: ReceiptLine; count: number; minutes: number }[];
  minutesSaved: number;
  worthMinor: number | null;
  hourlyRateMinor: number | null;
  currency: string;
  /** Missing where the person sees no money, or the CRM does not answer. */
  paidAfterRemindersMinor?: number;
};

/** GET /sibbo/agent/prefs */
export type SibboPrefs = { hourlyRateMinor: number | null; currency: string };

/** GET /sibbo/agent/memories, the latest first: what Sibbo remembers about the person themselves. */
export type OwnMemory = { id: string; text: string; source: MemorySource };

/** Something that Sibbo remembers about a client. The CRM keeps it, and the whole team shares it. */
export type ClientMemory = {
  id: string;
  text: string;
  client: Named;
  source: Exclude<MemorySource, 'person'>;
  /** `open`: something to sort out. Null for what is simply so. */
  status: 'open' | 'sorted' | null;
  can: { edit: boolean; delete: boolean };
};

/** GET /sibbo/agent/client-memories. Whatever is not `ok` says why the CRM tells nothing. */
export type ClientMemoryPage = {
  state: 'ok' | 'not_connected' | 'not_member' | 'not_allowed' | 'unavailable';
  data: ClientMemory[];
  nextCursor: string | null;
};

export type DayTicket = {
  id: string;
  number: number;
  subject: string;
  customer: string | null;
  waitingDays: number;
  priority: Priority;
  hasDraft: boolean;
};

export type DayItem =
  | { kind: 'reply' | 'reminder'; ticket: DayTicket }
  | { kind: 'sort'; count: number }
  | { kind: 'appointment'; title: string; at: string; client: Named | null; url: string | null }
  | { kind: 'overdue'; amountMinor: number; currency: string; count: number; oldestDays: number }
  | { kind: 'task'; title: string; dueOn: string; client: Named | null; url: string | null };

/** GET /sibbo/agent/day: what to do today, in that order. */
export type SibboDay = {
  today: string;
  firstName: string | null;
  items: DayItem[];
  /** Summaries that wait for the person's approval. */
  meetings: { meetingId: string; at: string; clients: string[] }[];
};

/** POST /sibbo/files/open. Where the file lies in the CRM, it is the person's own copy. */
export type OpenedFile = { url: string; viewable: boolean; file: FileInfo };
