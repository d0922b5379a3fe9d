/** The games as they are listed: under what, with which icon, for how many. */
import {
  ArrowDownUp,
  Bean,
  Brain,
  Brush,
  CalendarDays,
  CaseSensitive,
  ChessKnight,
  CircleDot,
  CircleQuestionMark,
  Coffee,
  Columns4,
  Contrast,
  Crown,
  Dices,
  Grid3X3,
  Grip,
  KeyRound,
  LayoutGrid,
  type LucideIcon,
  PartyPopper,
  Rows4,
  Scissors,
  Ship,
  Shuffle,
  Sigma,
  Swords,
  Table2,
  Target,
  Timer,
  VenetianMask,
  X,
} from 'lucide-react';
import {
  type GroupGameKind,
  groupGames,
  type TwoPlayerKind,
  twoPlayerGames,
} from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The kinds of both tables together. `isGroupGame` tells at run time which of the two a kind
 * belongs to.
 */
export type GameKind = TwoPlayerKind | GroupGameKind;

/**
 * Looks for the kind among the own keys of `groupGames`. The type predicate is what lets `entryOf`
 * and `gamePlayersText` index the matching table without a cast.
 */
export const isGroupGame = (kind: GameKind): kind is GroupGameKind => Object.hasOwn(groupGames, kind);
/**
 * The group table is asked first, so a kind that stood in both tables would be read as a group
 * game.
 */
const entryOf = (kind: GameKind) => (isGroupGame(kind) ? groupGames[kind] : twoPlayerGames[kind]);
export const gameName = (kind: GameKind): Word => entryOf(kind).name;
export const gameAbout = (kind: GameKind): Word => entryOf(kind).about;

/**
 * Two-player kinds get a fixed text, since they have no `min` and `max` to read here. A group game
 * that one person can play reads differently: 5 minutes with 1 to 8 players gives "5 min · alone
 * or 8", with 3 to 8 players "5 min · 3 to 8".
 */
export function gamePlayersText(kind: GameKind): string {
  const { minutes } = entryOf(kind);
  if (!isGroupGame(kind)) return translate('{minutes} min · 2 players', { minutes });
  const { min, max } = groupGames[kind];
  return min === 1
    ? translate('{minutes} min · alone or {max}', { minutes, max })
    : translate('{minutes} min · {min} to {max}', { minutes, min, max });
}

/** `id` also names its tone, one of the tokens `--games-…`. */
export type RecessCategory = {
  /**
   * `daily` is the id of `dailyRecessCategory`, which stands outside `recessCategories` because it
   * has no kinds.
   */
  id: 'boards' | 'duels' | 'math' | 'words' | 'party' | 'daily';
  title: Word;
  blurb: Word;
  Icon: LucideIcon;
  kinds: readonly GameKind[];
};

/**
 * The type checks that each listed kind exists, but not that each kind is listed. `break` has an
 * icon below and stands in no category, so a new kind has to be added here by hand.
 */
export const recessCategories: readonly RecessCategory[] = [
  {
    id: 'boards',
    title: wordKey('Board games'),
    blurb: wordKey('Classic boards for two'),
    Icon: Dices,
    kinds: ['xo', 'four', 'dots', 'checkers', 'chess', 'flip', 'five', 'mancala'],
  },
  {
    id: 'duels',
    title: wordKey('Quick duels'),
    blurb: wordKey('Two players, a few minutes'),
    Icon: Swords,
    kinds: ['rps', 'fleet', 'code'],
  },
  {
    id: 'math',
    title: wordKey('Math & logic'),
    blurb: wordKey('Numbers, alone or as a race'),
    Icon: Sigma,
    kinds: ['place', 'cages', 'target', 'sprint'],
  },
  {
    id: 'words',
    title: wordKey('Word games'),
    blurb: wordKey('Letters for the whole channel'),
    Icon: CaseSensitive,
    kinds: ['grid', 'ladder', 'anagram'],
  },
  {
    id: 'party',
    title: wordKey('Channel party'),
    blurb: wordKey('Everyone in the channel plays'),
    Icon: PartyPopper,
    kinds: ['trivia', 'truths', 'sketch'],
  },
];

/** Without games: what is there each day for the person alone. */
export const dailyRecessCategory: Omit<RecessCategory, 'kinds'> = {
  id: 'daily',
  title: wordKey('Daily'),
  blurb: wordKey('One a day, just for you'),
  Icon: CalendarDays,
};
/** `id`: after `recess-` the name of its place on the Recess page. */
export const dailyRecessPuzzles = [
  { id: 'daily-ladder', name: wordKey('Daily Word Ladder'), Icon: Rows4 },
  { id: 'warmup', name: wordKey('Brain Warm-up'), Icon: Brain },
] as const;

/**
 * Gives undefined for null and for a kind that no category lists: `chess` finds `boards`, `break`
 * finds nothing. Callers have to handle that. If a kind stood in two categories, the earlier one
 * would win.
 */
export const categoryOf = (kind: GameKind | null): RecessCategory | undefined =>
  recessCategories.find(({ kinds }) => kind !== null && kinds.includes(kind));

/**
 * The `Record` over `GameKind` makes this list complete: a kind without an icon, or an icon for an
 * unknown kind, fails the type check.
 */
export const recessGameIcons: Readonly<Record<GameKind, LucideIcon>> = {
  xo: X,
  four: Columns4,
  dots: Grip,
  checkers: Crown,
  rps: Scissors,
  chess: ChessKnight,
  flip: Contrast,
  five: CircleDot,
  mancala: Bean,
  fleet: Ship,
  code: KeyRound,
  place: Grid3X3,
  cages: Table2,
  target: Target,
  sprint: Timer,
  grid: LayoutGrid,
  ladder: ArrowDownUp,
  anagram: Shuffle,
  trivia: CircleQuestionMark,
  truths: VenetianMask,
  sketch: Brush,
  break: Coffee,
};
