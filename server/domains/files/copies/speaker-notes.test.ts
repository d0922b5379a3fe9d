/*
 * Checks which slides yield notes and what text is left of them, first on a whole demo
 * presentation and then on a small deck written by hand.
 */
import { strFromU8, unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { makeDemoFile } from '#server/domains/tickets/public/demo-files.ts';
import { readSpeakerNotes } from './speaker-notes.ts';

test('each slide that shows has its own notes, also behind a hidden one', async () => {
  const { 'content.xml': content } = unzipSync(await makeDemoFile('Before the first frost.odp'));
  const notes = readSpeakerNotes(strFromU8(content ?? new Uint8Array()));
  expect(notes).toHaveLength(4);
  expect(notes[1]).toBe('Pass the burst pipe round.');
});

test('notes are told without the head and foot of their printed page', () => {
  const frame = (kind: string, inside: string) =>
    `<draw:frame presentation:class="${kind}"><draw:text-box>${inside}</draw:text-box></draw:frame>`;
  // An empty paragraph that closes itself adds no line, and the counted space becomes two.
  const paragraphs =
    '<text:p text:style-name="P1">Tea &amp; <text:span>cake</text:span></text:p><text:p/><text:p>a<text:s text:c="2"/>b<text:line-break/>c</text:p>';
  const notes = `${frame('header', '<text:p>Top</text:p>')}${frame('notes', paragraphs)}${frame('page-number', '<text:p>7</text:p>')}`;
  const page = (inside: string) =>
    `<draw:page draw:style-name="dp1"><text:p>Title</text:p>${inside}</draw:page>`;
  // The slide's own title lies outside the notes and is left out. The second slide has no notes
  // but still yields an empty text, so that positions keep matching the slides.
  const deck = page(`<presentation:notes draw:style-name="dp2">${notes}</presentation:notes>`) + page('');
  expect(readSpeakerNotes(deck)).toEqual(['Tea & cake\na  b\nc', '']);
});
