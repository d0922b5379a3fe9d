/*
 * Checks how report lines are judged against a plan, given distinct keys, compared with an earlier
 * snapshot, laid out on a card and trimmed to a size limit, and how a typed join code is read.
 * Several cases start from the sample report of makeItem and replace its history, so they also
 * rest on that sample's single Rent line.
 */
import { expect, it } from 'vitest';
import type { ReportData } from '../records/boards.ts';
import { joinRule } from '../rules/boards.ts';
import { maxReportJson } from '../vocabulary/boards.ts';
import { reportCardLayout } from './paint/paint-report.ts';
import { changedReportRows, reportRowStatus, uniqueRowKeys, withinReportLimit } from './reports.ts';
import { makeItem } from './testing.ts';

it('says how lines stand against their plan', () => {
  // Plan and actual are positions in cells, after the label at 0. Five percent of 100 allows a
  // difference of 5, so 104 is on and 106 is not.
  const status = { plan: 1, actual: 2, tolerancePct: 5, income: ['Sales'] };
  const of = (key: string, plan: number | null, actual: number) =>
    reportRowStatus({ key, cells: [key, plan, actual] }, status);
  expect([
    of('Rent', 100, 104),
    of('Rent', 100, 106),
    of('Sales', 100, 106),
    of('Rent', 0, 0),
    of('Rent', null, 1),
  ]).toEqual(['on', 'over', 'ahead', 'on', null]);
});

it('tells lines apart and knows which have changed', () => {
  const keys = uniqueRowKeys(['Rent', 'Rent', 'Tea', 'Rent'].map((key) => ({ key })));
  expect(keys.map(({ key }) => key)).toEqual(['Rent', 'Rent #2', 'Tea', 'Rent #3']);
  const { data } = makeItem('report', 1);
  const rows = [{ key: 'Rent', cells: ['Rent', 100] }];
  const earlier = { asOf: '2026-02-28', at: '', by: null, rows };
  // The sample's Rent line has a third cell, 104, where the earlier one has none. A missing cell
  // counts as null, so the line has changed.
  expect(changedReportRows({ ...(data as ReportData), history: [earlier] }).get('Rent')).toEqual([
    'Rent',
    100,
  ]);
});

it('shows the last line at every height of a card', () => {
  const paper = { measureText: (text: string) => ({ width: text.length }) } as never;
  const { data } = makeItem('report', 1);
  const heights = Array.from({ length: 400 }, (_, index) => 100 + index);
  const cut = heights.filter((h) => reportCardLayout(paper, { w: 4000, h }, data as ReportData).rows < 1);
  expect(cut).toEqual([]);
});

it('lets the oldest numbers go where a card would hold too much', () => {
  const { data } = makeItem('report', 1);
  const snapshot = (asOf: string) => ({
    asOf,
    at: '',
    by: null,
    rows: [{ key: 'Rent', cells: ['x'.repeat(maxReportJson / 3)] }],
  });
  // Newest first, because room is made from the end. Each snapshot takes over a third of the
  // limit, so three cannot fit.
  const report = {
    ...(data as ReportData),
    history: ['2027-03-31', '2027-02-28', '2027-01-31'].map(snapshot),
  };
  const fitting = withinReportLimit(report);
  expect(fitting.history.map(({ asOf }) => asOf)).toEqual(['2027-03-31', '2027-02-28']);
  expect(JSON.stringify(fitting).length).toBeLessThanOrEqual(maxReportJson);
  // The same object comes back when nothing had to go.
  expect(withinReportLimit(fitting)).toBe(fitting);
});

it('takes a link or a code as somebody typed it', () => {
  const join = (key: string) => joinRule.safeParse({ key, name: ' Ann ' }).data?.key;
  expect([join('wdrk-awq7'), join('W D R K AWQ7'), join('a'.repeat(43)), join('WDRK')]).toEqual([
    'WDRKAWQ7',
    'WDRKAWQ7',
    'a'.repeat(43),
    undefined,
  ]);
});
