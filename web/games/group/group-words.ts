/** What a group game says of itself. */
import type { GroupGame } from '#shared/records/group-games.ts';
import type { PlaceDifficulty } from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import type { Tone } from '#web/foundation/ui/badge.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';

export const difficultyNames: Readonly<Record<PlaceDifficulty, Word>> = {
  easy: wordKey('Easy'),
  medium: wordKey('Medium'),
  hard: wordKey('Hard'),
};

const groupPhaseLabels: Readonly<Record<string, Word>> = {
  playing: wordKey('Playing'),
  solving: wordKey('Solving'),
  writing: wordKey('Writing the statements'),
  voting: wordKey('Voting'),
  break: wordKey('Break'),
  over: wordKey('Finished'),
};

export function groupPhaseText(phase: string): string {
  const [, word, n, total] = /^(round|question) (\d+) of (\d+)$/.exec(phase) ?? [];
  if (n && total) {
    return word === 'round'
      ? translate('Round {n} of {total}', { n, total })
      : translate('Question {n} of {total}', { n, total });
  }
  const label = Object.hasOwn(groupPhaseLabels, phase || 'playing') && groupPhaseLabels[phase || 'playing'];
  return label ? translate(label) : phase.charAt(0).toUpperCase() + phase.slice(1);
}

/** `good` asks the viewer to act. */
export function groupStatus(game: GroupGame): { text: string; tone?: Extract<Tone, 'good' | 'sky'> } {
  const { life, outcome, players, max, phase, winners, can } = game;
  if (life === 'open') {
    const text = translate('Waiting for players ({count} of {max})', { count: players.length, max });
    return { text, tone: 'sky' };
  }
  if (life === 'playing') return { text: groupPhaseText(phase), tone: can.move ? 'good' : 'sky' };
  if (outcome === 'expired') return { text: translate('Expired') };
  if (outcome === 'cancelled') return { text: translate('Cancelled') };
  if (outcome !== 'done' || winners.length === 0) return { text: translate('Finished') };
  return { text: translate('{names} won', { names: withCommas(winners.map(({ name }) => name)) }) };
}

export function playersText({ players, me, life }: GroupGame): string {
  const count = players.length;
  const text = count === 1 ? translate('1 player') : translate('{count} players', { count });
  return me || life === 'finished' ? text : `${text} · ${translate('you have not joined')}`;
}

/** Scores are worth a look once there are any. */
export const hasScores = ({ life, players }: GroupGame): boolean =>
  life === 'finished' || (life === 'playing' && players.some(({ score }) => score > 0));

export const pointsText = (count: number): string =>
  count === 1 ? translate('One point') : translate('{count} points', { count });
