/** Presentations that people follow live: who is in the room, and how it names what goes through it. */
import { wordKey } from '../words.ts';
import type { FileKind } from './files.ts';

/** Where people come with a code or a link, and what shows on second screens. The server gives these pages a start of their own. */
export const presentationPaths = {
  join: '/join',
  follow: '/p/:key',
  slideWindow: '/present-window/:key',
  phoneDisplay: '/present-display',
} as const;

export const MOST_SLIDES = 2000;
export const MOST_SLIDE_MARKS = 500;
/** Channels, and people, of one invitation. */
export const MOST_INVITED = 20;
export const MOST_LISTENERS = 1000;
/** Without a sign of the presenter, a presentation goes on for so long. */
export const PRESENTER_AWAY_MS = 10 * 60_000;

/** Their animations, transitions and films are not shown. */
export const slideDeckKinds: readonly FileKind[] = ['pptx', 'ppt', 'odp'];

export const presenterIdentity = 'presenter';
export const sibboIdentity = 'sibbo';
export const guestIdentityPattern = /^g-[A-Za-z0-9_-]{12}$/;
/** Ends with the membership's id. */
export const memberIdentityPattern = /^m-[0-9a-f-]{36}$/;
export const memberIdentity = (membershipId: string): string => `m-${membershipId}`;

/** What people in the room tell of themselves: '1' while it is so. */
export const handAttribute = 'varno.hand';
export const copyAttribute = 'varno.copy';
/** 'live' or 'paused'. */
export const sibboStateAttribute = 'sibbo_state';

export const presentationTopic = 'varno-presentation';
export const meetingChatTopic = 'varno-meeting-chat';

export const sibboNoticeText = wordKey(
  'This presentation is being recorded by Sibbo for note-taking purposes.',
);
export const sibboNoticeSounds = {
  call: '/sounds/sibbo-call-announcement.wav',
  presentation: '/sounds/sibbo-presentation-announcement.wav',
} as const;

/** On each answer to those who follow: `silent` while the server hears nothing from the presenter's page. */
export const PRESENTER_HEADER = 'x-varno-presenter';
