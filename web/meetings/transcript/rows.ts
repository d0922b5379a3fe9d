/** How the lines of a transcript stand on the page: in blocks of one speaker, with the pauses in between. */
import type { TranscriptView } from '#shared/records/meetings.ts';
import type { MomentKind } from '#shared/vocabulary/meetings.ts';

export type Line = TranscriptView['lines'][number];
export type Gap = TranscriptView['gaps'][number];
/** `head`: somebody else begins to speak. */
export type Row = { line: Line; head: boolean } | { gap: Gap };

/** The person's own lines are theirs, whatever name they carry. */
const speakerOf = ({ who: { me, name, label } }: Line): string => (me ? 'me' : `by ${name ?? label}`);

/** `found`: while somebody searches, the lines with a match. Pauses then do not show. */
export function transcriptRows(
  lines: readonly Line[],
  gaps: readonly Gap[],
  found: ReadonlySet<number> | null,
): Row[] {
  const after = Map.groupBy(found ? [] : gaps, ({ afterSeq }) => afterSeq);
  const gapsAfter = (seq: number | null): Row[] => (after.get(seq) ?? []).map((gap) => ({ gap }));
  const rows = gapsAfter(null);
  let speaker: string | null = null;
  for (const line of lines) {
    if (!found || found.has(line.seq)) {
      rows.push({ line, head: speakerOf(line) !== speaker });
      speaker = speakerOf(line);
    }
    const pauses = gapsAfter(line.seq);
    if (pauses.length === 0) continue;
    rows.push(...pauses);
    speaker = null;
  }
  const known = new Set<number | null>([null, ...lines.map(({ seq }) => seq)]);
  for (const [seq] of after) if (!known.has(seq)) rows.push(...gapsAfter(seq));
  return rows;
}

type Moments = TranscriptView['moments'];

/** What came up in each line, each kind once. */
export const kindsByLine = (moments: Moments): ReadonlyMap<number, readonly MomentKind[]> =>
  new Map(
    [...Map.groupBy(moments, ({ seq }) => seq)].map(([seq, its]) => [
      seq,
      [...new Set(its.map(({ kind }) => kind))],
    ]),
  );

/** Where a point of the summary came up first. */
export const lineOfMoment = (moments: Moments, kind: MomentKind, index: number): number | null =>
  moments.find((moment) => moment.kind === kind && moment.index === index)?.seq ?? null;
