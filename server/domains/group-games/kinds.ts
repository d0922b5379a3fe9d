/** The rules of every group game. A further one is a file and a line here. */
import type { GroupGameKind } from '#shared/vocabulary/games.ts';
import { breakRules } from './channel/break-rules.ts';
import { sketchRules } from './channel/sketch-rules.ts';
import { triviaRules } from './channel/trivia-rules.ts';
import { truthsRules } from './channel/truths-rules.ts';
import type { GroupRules } from './group-rules.ts';
import { cagesRules, placeRules } from './puzzles/puzzle-race.ts';
import { sprintRules } from './sums/sprint-rules.ts';
import { targetRules } from './sums/target-rules.ts';
import { anagramRules } from './words/anagram.ts';
import { ladderRules } from './words/ladder.ts';
import { gridRules } from './words/letter-grid.ts';

// oxlint-disable-next-line typescript/no-explicit-any -- each kind keeps its state in a form of its own
const kinds: { [Kind in GroupGameKind]: GroupRules<Kind, any> } = {
  place: placeRules,
  cages: cagesRules,
  target: targetRules,
  sprint: sprintRules,
  grid: gridRules,
  ladder: ladderRules,
  anagram: anagramRules,
  trivia: triviaRules,
  truths: truthsRules,
  sketch: sketchRules,
  break: breakRules,
};

/** What only its kind reads. */
export type KindState = { readonly __kind: true };

/** The frame knows no kind: it hands each its own state, and moves that fit its format. */
export const rulesOf = (kind: GroupGameKind): GroupRules<GroupGameKind, KindState> => kinds[kind];
