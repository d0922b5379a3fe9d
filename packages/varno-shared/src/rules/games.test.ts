/*
 * Sends sample requests through the rules of the break games. The tables cover requests that come
 * back unchanged, requests whose missing fields are filled in, and requests that must be refused.
 * Many samples sit right at a bound or one step past it, so a changed limit shows up here.
 */
import { describe, expect, test } from 'vitest';
import type { z } from 'zod';
import { applyRule } from './form.ts';
import * as rules from './games.ts';

const { twoPlayerMoveRules: duel, groupMoveRules: group } = rules;
const someId = '7d444840-9dc0-11d1-b245-5ffdce74fad2';
/**
 * All ships lie on the same cell, the highest one. The rule checks only their number, cells and
 * directions; whether they fit on the board is not its concern.
 */
const ships = (count: number) => Array.from({ length: count }, () => ({ cell: 99, dir: 'h' }));
/**
 * One point, as two numbers at the lowest and highest coordinate. It is the shortest stroke the
 * rule takes.
 */
const stroke = { c: 'k', w: 2, p: [0, 1000] };
/**
 * 3 is the index of the last of the four answers.
 */
const question = { question: 'Who?', answers: ['a', 'b', 'c', 'd'], correct: 3 };

describe('requests of the games', () => {
  // Twelve jumps make a path of 13 squares, because the starting square counts too. The warm-up
  // answers mix numbers, a letter, lists of cells and empty values, and there must be eight of
  // them.
  test.each<[string, z.ZodType, unknown]>([
    ['a checkers path with twelve jumps', duel.checkers, { type: 'move', path: Array(13).fill(1) }],
    ['a chess move without promotion', duel.chess, { type: 'move', from: 0, to: 63 }],
    ['a draw answer', duel.chess, { type: 'draw_accept' }],
    ['five ships', duel.fleet, { type: 'place', ships: ships(5) }],
    ['a guess', duel.code, { type: 'guess', code: [0, 5, 5, 0] }],
    ['a sketched dot', group.sketch, { type: 'stroke', strokes: [stroke] }],
    ['warm-up answers', rules.dailyWarmupRule, { answers: [-3, 'a', [], [15], 0, '', 1, 2], seconds: 0 }],
    ['a part of a question', rules.triviaQuestionChangeRule, { correct: 1 }],
  ])('take %s', (_, rule, value) => {
    expect(applyRule(rule, value)).toEqual({ ok: true, value });
  });

  // A missing opponent becomes null rather than staying absent, which leaves the invitation open
  // to anyone in the conversation.
  test.each<[string, z.ZodType, unknown, unknown]>([
    ['an open invitation', rules.gameInvitationRule, { kind: 'xo' }, { kind: 'xo', opponentId: null }],
    ['no options', rules.groupGameInvitationRule, { kind: 'place' }, { kind: 'place', options: {} }],
    ['this month of all games', rules.scoreboardQueryRule, {}, { period: 'month', kind: 'all' }],
  ])('fill in %s', (_, rule, value, filled) => {
    expect(applyRule(rule, value)).toEqual({ ok: true, value: filled });
  });

  // Indexes start at 0, so column 7 is the eighth, colour 6 the seventh and lie 3 the fourth
  // statement. A move has to be present even though this rule does not look into it. Answers may
  // be missing when a question is changed, but not when it is new.
  test.each<[string, z.ZodType, unknown]>([
    ['an eighth column', duel.four, { col: 7 }],
    ['a checkers path of one square', duel.checkers, { type: 'move', path: [1] }],
    ['a checkers path of 14 squares', duel.checkers, { type: 'move', path: Array(14).fill(1) }],
    ['a promotion to a king', duel.chess, { type: 'move', from: 8, to: 0, promo: 'k' }],
    ['four ships', duel.fleet, { type: 'place', ships: ships(4) }],
    ['a code of five pegs', duel.code, { type: 'set', code: [0, 1, 2, 3, 4] }],
    ['a seventh colour', duel.code, { type: 'set', code: [0, 1, 2, 6] }],
    ['two statements', group.truths, { type: 'write', statements: ['a', 'b'], lie: 0 }],
    ['a fourth statement as the lie', group.truths, { type: 'write', statements: ['a', 'b', 'c'], lie: 3 }],
    ['half a point', group.sketch, { type: 'stroke', strokes: [{ ...stroke, p: [1] }] }],
    ['a point off the canvas', group.sketch, { type: 'stroke', strokes: [{ ...stroke, p: [0, 1001] }] }],
    ['21 strokes', group.sketch, { type: 'stroke', strokes: Array.from({ length: 21 }, () => stroke) }],
    ['a cage grid of 7', rules.groupGameInvitationRule, { kind: 'cages', options: { size: 7 } }],
    ['chess in a break', rules.breakPlayRule, { kind: 'chess' }],
    ['an invitation to nobody', rules.gameInvitationRule, { kind: 'xo', opponentId: someId.slice(1) }],
    ['a body without a move', rules.gameMoveBodyRule, { version: 0 }],
    ['seven warm-up answers', rules.dailyWarmupRule, { answers: Array(7).fill(1), seconds: 9 }],
    ['a new question without answers', rules.newTriviaQuestionRule, { ...question, answers: undefined }],
  ])('refuse %s', (_, rule, value) => {
    // Tells only that the value is refused, not which field caused it, so a new row should have a
    // single mistake.
    expect(applyRule(rule, value).ok).toBe(false);
  });
});
