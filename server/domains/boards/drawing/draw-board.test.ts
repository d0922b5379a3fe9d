/*
 * Draws a small board through the real worker threads and reads the PDF back. Page sizes come from
 * the PDF itself, and the sizes of the painted pictures from its raw objects, so both the layout
 * and the resolution are held fast.
 */
import { PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import { makeItem } from '#shared/boards/testing.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { boardRow } from '../boards.ts';
import { makeBoard } from '../public/make-board.ts';
import { drawBoard } from './draw-board.ts';

test('a board is a PDF with a page for each of its own, drawn without its screen', async () => {
  const server = openTestServer();
  const organizationId = server.organization();
  const { membershipId: hostId } = server.join(organizationId, 'Ann', 'owner');
  // The picture of this page leaves 80 units on every side: 840 + 160 = 1000 and 340 + 160 = 500,
  // which at two pixels a unit gives the 2000 by 1000 below.
  const shape = (pageId: string) =>
    makeItem('shape', 1, { pageId, x: 0, y: 0, w: 840, h: 340, data: { fill: 'blue' } }) as BoardItem;
  const id = makeBoard({
    organizationId,
    hostId,
    title: 'Plans',
    format: 'blank',
    pages: [
      { title: 'Empty', items: () => [] },
      { title: 'Blue', items: ({ pageId }) => [shape(pageId)] },
    ],
  });
  const sight = { role: 'viewer', kind: 'member', broughtById: null } as const;
  const pdf = await PDFDocument.load(await drawBoard(boardRow(id), sight));
  expect(pdf.getTitle()).toBe('Plans');
  expect(pdf.getPages().map((page) => page.getSize())).toEqual([
    { width: 842, height: 595 },
    { width: 842, height: 595 },
  ]);
  // Pictures are embedded as streams of the subtype Image, so they are picked out from all objects
  // of the file.
  const pictures = pdf.context
    .enumerateIndirectObjects()
    .flatMap(([, object]) => (object instanceof PDFRawStream ? [object.dict] : []))
    .filter((dict) => dict.get(PDFName.of('Subtype')) === PDFName.of('Image'))
    .map((dict) => ['Width', 'Height'].map((name) => Number(dict.get(PDFName.of(name))?.toString())));
  // At two pixels a unit, with what stands around the items.
  expect(pictures).toEqual([
    [3200, 2000],
    [2000, 1000],
  ]);
}, 60_000);
