/*
 * Holds the cards of the tour in the order they are shown, and the two lookups the dialog needs.
 * Each card names a video by id, which introVideoFor seeks in the loaded tutorials. stepWithin
 * stops at both ends instead of wrapping: with 6 cards, index 5 and step 1 stays 5, and index 0
 * and step -1 stays 0.
 */
import {
  CircleQuestionMark,
  House,
  Inbox,
  type LucideIcon,
  MessageCircle,
  MessageCircleMore,
  Phone,
} from 'lucide-react';
import type { TutorialList, TutorialVideo } from '#shared/records/help.ts';
import { type Word, wordKey } from '#shared/words.ts';

/**
 * The texts are word keys, translated only when a card is drawn. The id serves as React key and
 * marks the current dot, so it must be unique.
 */
type IntroCard = { id: string; title: Word; line: Word; videoId: string; Icon: LucideIcon };

export const introCards: readonly IntroCard[] = [
  {
    id: 'welcome',
    title: wordKey('Welcome to Halvo Varno'),
    line: wordKey('A one-minute look around: where chat, the inbox and your settings live.'),
    videoId: 't01',
    Icon: House,
  },
  {
    id: 'chat',
    title: wordKey('Team chat'),
    line: wordKey(
      'Channels for each topic, direct messages for one person, and threads that keep a reply with its message.',
    ),
    videoId: 't07',
    Icon: MessageCircle,
  },
  {
    id: 'inbox',
    title: wordKey('Company inbox'),
    line: wordKey(
      "Your vavado's email in one shared inbox: each email becomes a ticket, and the team sees who has it.",
    ),
    videoId: 't18',
    Icon: Inbox,
  },
  {
    id: 'calls',
    title: wordKey('Calls and presenting'),
    line: wordKey(
      'Voice and video calls with your team, and present a screen or a file from wherever you are.',
    ),
    videoId: 't33',
    Icon: Phone,
  },
  {
    id: 'live',
    title: wordKey('Live chat'),
    line: wordKey('Answer visitors on your website from your phone, like any other conversation.'),
    videoId: 't32',
    Icon: MessageCircleMore,
  },
  {
    id: 'help',
    title: wordKey('Help and tutorials'),
    line: wordKey(
      'Ask Fenwa in Help any time, and watch short tutorials, one task each, under Help, Tutorials.',
    ),
    videoId: 't49',
    Icon: CircleQuestionMark,
  },
];

/**
 * Undefined while the list has not loaded or when no series has the id; the card then shows its
 * icon.
 */
export const introVideoFor = (
  { videoId }: Pick<IntroCard, 'videoId'>,
  list: TutorialList | undefined,
): TutorialVideo | undefined => list?.series.flatMap(({ videos }) => videos).find(({ id }) => id === videoId);

/** The card so many steps further, among those there are. */
export const stepWithin = (index: number, step: number, count: number): number =>
  Math.min(Math.max(index + step, 0), count - 1);
