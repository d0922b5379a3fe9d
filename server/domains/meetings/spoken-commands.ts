/** What people say to Sibbo in a meeting: “Sibbo, pause”, “Sibbo, resume”, “Sibbo, mark that”. */
type SpokenCommand = 'pause' | 'resume' | 'mark';

/** Engines write its name as they hear it. */
const NAME = String.raw`\b(?:sibbo|sibo|cibo|sebo|seebo|zibbo)\b`;
const COMMANDS: readonly [SpokenCommand, RegExp][] = [
  ['pause', new RegExp(String.raw`${NAME}[\s,.!:;-]*(?:please\s+)?(?:pause|stop\s+recording)\b`, 'iu')],
  [
    'resume',
    new RegExp(String.raw`${NAME}[\s,.!:;-]*(?:please\s+)?(?:resume|go\s+on|carry\s+on|continue)\b`, 'iu'),
  ],
  ['mark', new RegExp(String.raw`${NAME}[\s,.!:;-]*(?:please\s+)?(?:mark|remember)\b`, 'iu')],
];

/** The first one in it, with where its words end. */
export function commandIn(text: string): { command: SpokenCommand; end: number } | null {
  const found = COMMANDS.flatMap(([command, pattern]) => {
    const match = pattern.exec(text);
    return match ? [{ command, at: match.index, end: match.index + match[0].length }] : [];
  });
  const [first] = found.toSorted((one, other) => one.at - other.at);
  return first ? { command: first.command, end: first.end } : null;
}
