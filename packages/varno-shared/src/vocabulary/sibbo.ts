/** What the simple chat can be asked. */
export const SIBBO_ASKS = ['ideas', 'day', 'numbers', 'chat'] as const;
export type SimpleAsk = (typeof SIBBO_ASKS)[number];

/** What Sibbo can be asked. */
export const AGENT_ASKS = [...SIBBO_ASKS, 'sort', 'reply', 'dictate'] as const;
export type SibboAsk = (typeof AGENT_ASKS)[number];

/** How an answer is drawn. */
export const SIBBO_MOODS = ['happy', 'idea', 'numbers', 'thinking', 'unsure'] as const;
export type SibboMood = (typeof SIBBO_MOODS)[number];

/** Lengths of texts in characters, and the most entries of each list. */
export const SIBBO_ASK_LIMITS = {
  words: 800,
  history: 12,
  historyText: 2000,
  placeMessages: 30,
  placeText: 1000,
  text: 1200,
  ideas: 3,
  ideaTitle: 120,
  ideaDetail: 400,
  numbers: 6,
  said: 200,
  working: 300,
  answer: 120,
  followUps: 3,
  followUp: 60,
} as const;

/** What Sibbo keeps of a person. */
export const sibboMemoryLimits = {
  memoryText: 300,
  memories: 100,
  /** Of those, the AI engine gets so many with a question. */
  memoriesForSibbo: 10,
  turnText: 2000,
  /** Questions and answers. */
  turnsPerChat: 400,
  recentChats: 20,
  /** How long a chat is kept after its last words. */
  keepDays: 90,
} as const;

/** The same for Sibbo, who also looks things up and proposes what could be done. */
export const sibboAgentLimits = {
  ...SIBBO_ASK_LIMITS,
  /** In each of so many rounds. */
  lookups: 4,
  rounds: 4,
  /** Of all that the AI engine gets at once. */
  requestBytes: 120_000,
  proposals: 25,
  sources: 8,
  cards: 3,
  ticketIds: 50,
  rows: 50,
  messages: 12,
  messageText: 2000,
  preview: 300,
  body: 6000,
  subject: 300,
  title: 200,
  note: 4000,
  lines: 20,
  files: 10,
  fileName: 200,
  fileLine: 300,
  memoryText: sibboMemoryLimits.memoryText,
  memories: 20,
  myMemories: sibboMemoryLimits.memoriesForSibbo,
  team: 50,
  teamName: 60,
  noticed: 3,
  phone: 40,
  email: 200,
  boardTitle: 120,
  boardParts: 6,
  boardHeading: 60,
  boardItems: 20,
  boardItem: 200,
  calendarWith: 4,
  events: 60,
  eventWhere: 200,
  calendarDays: 14,
  nickname: 40,
  handles: 200,
  recentCategories: 5,
  /** Of a plan that is changed: its cards, and the tickets that were left out of it. */
  replaces: 50,
  leftOut: 200,
} as const;

/** Of searches for files: lengths in characters, the most entries, and the largest file that is read by day. */
export const fileSearchLimits = {
  words: 200,
  hits: 10,
  ids: 25,
  name: 200,
  line: 300,
  bytes: 27_262_976,
} as const;

/** What spoken words become. */
export const DICTATE_TARGETS = ['reply', 'crm_note', 'task', 'email'] as const;
export type DictateTarget = (typeof DICTATE_TARGETS)[number];

/** Why something could not be looked up. */
export const lookupRefusals = [
  'not_allowed',
  'not_connected',
  'not_member',
  'not_found',
  'not_yet',
  'unavailable',
  'bad_args',
] as const;
export type LookupRefusal = (typeof lookupRefusals)[number];

export const MEMORY_KINDS = ['fact', 'issue'] as const;
export type MemoryKind = (typeof MEMORY_KINDS)[number];

/** How Sibbo came to remember something about a person: by itself, because they asked for it in a chat, or added it to its memory. */
const MEMORY_SOURCES = ['noticed', 'remembered', 'person'] as const;
export type MemorySource = (typeof MEMORY_SOURCES)[number];

export const CLIENT_TYPES = ['top', 'good', 'regular', 'troublemaker'] as const;
export type ClientType = (typeof CLIENT_TYPES)[number];

/** Where an event of a calendar stands. */
export const CALENDAR_SOURCES = ['crm', 'google', 'outlook', 'icloud', 'other'] as const;
export type CalendarSource = (typeof CALENDAR_SOURCES)[number];

/** The tickets that a look-up goes through. */
export const LOOKUP_VIEWS = ['needs_reply', 'mine', 'new', 'waiting', 'all'] as const;
export type LookupView = (typeof LOOKUP_VIEWS)[number];

/** How something that Sibbo proposed stands. `expired`: the person did not want it, or another card took its place. */
const ACTION_STATES = ['proposed', 'done', 'undone', 'failed', 'expired'] as const;
export type ActionState = (typeof ACTION_STATES)[number];

/** Why it was not done. */
export const ACTION_FAILURES = [
  'gone',
  'not_allowed',
  'not_connected',
  'not_member',
  'not_yet',
  'crm_refused',
  'filed',
  'unavailable',
  'too_late',
  'changed',
  'dismissed',
] as const;
export type ActionFailure = (typeof ACTION_FAILURES)[number];
