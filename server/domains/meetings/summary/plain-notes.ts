/** Without an AI engine, and in tests, plain rules find what matters in what people say. They know English alone. */
import { checkNumbers } from '#server/domains/assistant/public/numbers.ts';
import type { SaidLine } from './lines.ts';

type Kind = 'decision' | 'action' | 'question' | 'number';

/**
 * The first rule that fits wins, so their order matters: "Have we agreed on the day?" is a
 * decision, though it ends in a question mark.
 */
export function kindOfLine(text: string): Kind | null {
  if (/\b(?:decided|decide|agreed|agree) (?:to|on|that)\b|\blet[’']s go with\b/i.test(text))
    return 'decision';
  if (/\bI(?:[’']ll| will)\b/i.test(text)) return 'action';
  if (text.trim().endsWith('?')) return 'question';
  return spokenSum(text) ? 'number' : null;
}

/** "12 times 40 is 460", as one would type it. */
function asTyped(said: string): string {
  // The second number is only looked at, not used up, so "2 plus 3 plus 4" has both words
  // replaced. Between other words "plus" and "is" stay as they are.
  return said
    .replaceAll(/\b(?:times|multiplied by)\b/gi, 'x')
    .replaceAll(/\bdivided by\b/gi, '÷')
    .replaceAll(/(\d\s*)\bplus\b(?=\s*\d)/gi, '$1+')
    .replaceAll(/(\d\s*)\bminus\b(?=\s*\d)/gi, '$1-')
    .replaceAll(/(\d%?\s*)\b(?:is|are|makes|equals|gives)\b(?=\s*[$€£]?\d)/gi, '$1=');
}

/** The first sum of which they told what comes out. */
const spokenSum = (text: string): string | undefined =>
  checkNumbers(asTyped(text)).find(({ told }) => told)?.said;

const MOST = 8;

export function plainSummary(lines: readonly SaidLine[]): object {
  const ofKind = (kind: Kind) => lines.filter(({ text }) => kindOfLine(text) === kind).slice(0, MOST);
  const point = ({ text, line }: SaidLine) => ({ text, line });
  const own = ({ who, text, line }: SaidLine) => ({
    owner: who,
    text: text.replace(/^.*?\bI(?:[’']ll| will)\s+/i, '').replace(/^./, (letter) => letter.toUpperCase()),
    line,
  });
  return {
    overview: lines
      .filter(({ text }) => kindOfLine(text) !== 'question')
      .slice(0, 3)
      .map(({ text }) => text)
      .join(' '),
    decisions: ofKind('decision').map(point),
    nextSteps: ofKind('action').map(own),
    openQuestions: ofKind('question').map(point),
    numbers: lines.flatMap(({ text, line }) => {
      // Asked of each line whatever its kind, since "We agreed to it, 12 times 40 is 480" counts
      // as a decision and still holds a sum. Unlike the lists above, this one has no limit.
      const sum = spokenSum(text);
      return sum ? { said: text, sum, line } : [];
    }),
  };
}
