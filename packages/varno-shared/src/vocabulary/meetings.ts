/** What Sibbo's meetings are made of, and how much of it. */
import { inEnglish } from '../words.ts';

/** What a meeting is told before anything is recorded. `meetingAnnouncementSound` speaks the first of them. */
export const meetingAnnouncementText = inEnglish(
  'This meeting is being recorded by Sibbo for note-taking purposes.',
);
export const callAnnouncementText = inEnglish(
  'This call is being recorded by Sibbo for note-taking purposes.',
);
export const meetingAnnouncementSound = '/sounds/sibbo-meeting-announcement.wav';

/** By which Sibbo takes part in calls, presentations and boards. */
export const sibboIdentity = 'sibbo';

export const MEETING_SOURCES = ['in_person', 'varno_call', 'phone', 'meet', 'teams'] as const;
export const MEETING_STATES = ['live', 'paused', 'ended'] as const;
export const SUMMARY_STATES = ['none', 'pending', 'draft', 'approved', 'failed'] as const;
export type SummaryState = (typeof SUMMARY_STATES)[number];
/** Who or what ended it. */
export const MEETING_ENDS = ['host', 'silence', 'max_length', 'call_ended'] as const;
export type MeetingEnd = (typeof MEETING_ENDS)[number];
/** How somebody pauses a meeting, or goes on with it. */
export const MEETING_VIAS = ['button', 'voice'] as const;
export type MeetingVia = (typeof MEETING_VIAS)[number];

export const LIVE_NOTE_LABELS = [
  'decision',
  'action',
  'question',
  'risk',
  'number',
  'check',
  'marked',
  'note',
] as const;

/** What became of a command that was spoken into the recording. */
export const PIECE_COMMANDS = [
  'paused',
  'resumed',
  'ignored_not_host',
  'ignored_already',
  'ignored_in_person',
  'marked',
] as const;
export type PieceCommand = (typeof PIECE_COMMANDS)[number];

/** Why some of the work on a meeting was given up. */
export const PROCESSING_REASONS = [
  'halvo_qimo_spending_limit',
  'meeting_too_long',
  'audio_unreadable',
] as const;
export type ProcessingReason = (typeof PROCESSING_REASONS)[number];

/** What the points of a summary are that a line of the transcript leads to. */
export const MOMENT_KINDS = ['decision', 'todo', 'question', 'number', 'client', 'marked'] as const;
export type MomentKind = (typeof MOMENT_KINDS)[number];

/** Lengths of texts in characters, and the most entries of each list. */
export const MEETING_LIMITS = {
  overview: 4000,
  items: 50,
  item: 500,
  owner: 80,
  numbers: 60,
  promises: 30,
  clients: 20,
  clientName: 120,
  lines: 20_000,
  line: 5000,
  pauses: 1000,
  moments: 500,
} as const;

/** The same for a board that is drawn from a meeting. */
export const boardPlanLimits = {
  overview: 4000,
  items: 50,
  item: 500,
  owner: 80,
  numbers: 60,
  said: 200,
  working: 300,
  answer: 120,
  promises: 30,
  promise: 300,
  lines: 120,
  line: 600,
  marks: 20,
  title: 120,
  decisions: 12,
  actions: 12,
  questions: 8,
  risks: 8,
  text: 240,
  nodes: 8,
  node: 60,
  edges: 12,
  charts: 2,
  bars: 8,
  label: 60,
  timeline: 8,
} as const;
