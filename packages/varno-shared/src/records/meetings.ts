/** Meetings that Sibbo takes notes of. Their host alone reads them; everybody else finds what was posted. */
import type { AudioPieceReceipt, LiveNotes, MeetingSummary, SibboMeeting } from '../rules/meeting-records.ts';
import type { SibboAction } from './sibbo.ts';
import type { Task } from './tasks.ts';

export type {
  AudioPieceReceipt,
  ClientMention,
  LiveNote,
  LiveNotes,
  MeetingPause,
  MeetingPromise,
  MeetingSummary,
  NumberCheck,
  SibboMeeting,
  SummaryBody,
  TranscriptView,
} from '../rules/meeting-records.ts';

/** The conversation in which a summary is posted. */
export type SummaryPlace = { kind: 'channel' | 'chat'; id: string };

/** How the month's minutes stand. */
export type MinutesAllowance = {
  used: number;
  total: number;
  left: number;
  /** No new meeting can begin. */
  over: boolean;
  warn: boolean;
  warning?: '80' | '100';
  resetsAt?: string | null;
  /** The person's own. */
  own?: { left: number; included: number };
};

/** GET /sibbo/meetings/status. `minutes`: null where nobody counts them. */
export type MeetingsStatus = { available: boolean; reason: string; minutes: MinutesAllowance | null };

/** GET /sibbo/meetings, the latest first. */
export type MeetingListRow = {
  meeting: SibboMeeting;
  place: (SummaryPlace & { title: string }) | null;
  posted: boolean;
  clients: { name: string }[];
  /** When the server last heard from whatever records it. */
  heardFromAt: string | null;
};

/** GET /sibbo/meetings/{id}/live */
export type MeetingLive = {
  meeting: SibboMeeting;
  /** Null while there is none. */
  summary: MeetingSummary | null;
  notes: LiveNotes | null;
  /** Where the summary goes, or went. */
  place: (SummaryPlace & { title: string }) | null;
  posted: boolean;
};

/** POST /sibbo/meetings, and …/announcement, …/pause, …/resume, …/end */
export type ChangedMeeting = { meeting: SibboMeeting };

/** POST /sibbo/meetings/{id}/audio */
export type SentPiece = ChangedMeeting & { result: AudioPieceReceipt };

/** GET /sibbo/meetings/clients?q= */
export type ClientSearchResult = {
  state: 'ok' | 'not_connected' | 'not_member' | 'not_allowed' | 'unavailable';
  data: { id: string; name: string; match?: 'exact' | 'close' }[];
};

/** POST /sibbo/meetings/{id}/pack: what Sibbo prepared from a meeting. */
export type ReadyPack = {
  summary: { decisions: number; actions: number; questions: number; sample: boolean };
  board: {
    /** `proposed`: it can be drawn. `draft`: only the host sees it. */
    state: 'proposed' | 'draft' | 'shared';
    action: SibboAction | null;
    sharedTo: { kind: SummaryPlace['kind']; title: string } | null;
    boardId: string | null;
  };
  /** In the CRM, one for each promise. */
  tasks: SibboAction[];
  meetingTasks: {
    state: 'draft' | 'posted';
    /** The summary is posted already, so they are posted on their own. */
    postNow: boolean;
    tasks: Task[];
    /** Next steps that no task took. */
    left: { id: string; text: string }[];
  } | null;
};
