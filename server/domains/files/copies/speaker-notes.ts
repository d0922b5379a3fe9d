/** What speakers wrote under their slides, read from an OpenDocument presentation. */
import { get, run, sql } from '#server/core/database.ts';

/** One text for each slide that shows. Hidden ones have no page, so their notes are left out too. */
export function readSpeakerNotes(content: string): string[] {
  const hidden = new Set(
    [...content.matchAll(/<style:style ([^>]*)>\s*<style:drawing-page-properties ([^>]*)/g)].flatMap(
      ([, style = '', page = '']) =>
        attribute(page, 'presentation:visibility') === 'hidden' ? attribute(style, 'style:name') : [],
    ),
  );
  return [...content.matchAll(/<draw:page ([^>]*)>([\s\S]*?)<\/draw:page>/g)].flatMap(
    ([, page = '', inside = '']) => (hidden.has(attribute(page, 'draw:style-name')) ? [] : notesIn(inside)),
  );
}

const attribute = (text: string, name: string): string =>
  new RegExp(`${name}="([^"]*)"`).exec(text)?.[1] ?? '';

function notesIn(page: string): string {
  const notes = /<presentation:notes[ >]([\s\S]*)<\/presentation:notes>/.exec(page)?.[1] ?? '';
  const frames = notes
    .split(/(?=<draw:(?:frame|custom-shape) )/)
    .filter((frame) => !PRINTED_ROUND_NOTES.test(frame));
  const lines = frames
    .join('')
    .matchAll(/<text:[ph](?: [^>]*)?>([\s\S]*?)<\/text:[ph]>/g)
    .map(([, line = '']) => wordsIn(line));
  return [...lines].join('\n').trim();
}

/** Heads, feet and page numbers of their printed pages. */
const PRINTED_ROUND_NOTES = /^<[^>]* presentation:class="(?:header|footer|date-time|page-number)"/;

const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' };

const wordsIn = (line: string): string =>
  line
    .replace(/<text:s(?: text:c="(\d+)")?\/>/g, (_, count = '1') => ' '.repeat(Math.min(Number(count), 100)))
    .replaceAll('<text:tab/>', '\t')
    .replaceAll('<text:line-break/>', '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(\w+);/g, (entity, name: string) => ENTITIES[name] ?? entity);

/** Part of a write. */
export function keepSpeakerNotes(fileId: string, notes: readonly string[]): void {
  run(
    sql`insert into speakerNotes (fileId, notes) values (${fileId}, ${JSON.stringify(notes)})
        on conflict do update set notes = excluded.notes`,
  );
}

/** Absent for everything but slides. */
export function speakerNotesOf(fileId: string): string[] | undefined {
  const row = get<{ notes: string }>(sql`select notes from speakerNotes where fileId = ${fileId}`);
  return row && (JSON.parse(row.notes) as string[]);
}
