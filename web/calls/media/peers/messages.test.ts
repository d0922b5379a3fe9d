/*
 * Checks that readMessage gives null for broken JSON and for texts with neither state nor watch,
 * and otherwise drops only the bad fields: a camera of width 0 becomes null while the screen keeps
 * its size.
 */
import { expect, test } from 'vitest';
import { readMessage } from './messages.ts';

test.each([
  ['{', null],
  ['null', null],
  ['{"news":1}', null],
  ['{"state":true}', { state: { attributes: {}, tracks: {} } }],
  [
    '{"state":{"attributes":{"hold":"1","mic":1},"tracks":{"camera":5,"screen":{"id":"s"},"smell":{"id":"s"}}}}',
    { state: { attributes: { hold: '1' }, tracks: { screen: { id: 's', isOn: false } } } },
  ],
  [
    '{"watch":{"camera":{"width":0,"height":9},"screen":{"width":3,"height":2,"depth":1}}}',
    { watch: { camera: null, screen: { width: 3, height: 2 } } },
  ],
])('of %s another page takes what makes sense', (text, message) => {
  expect(readMessage(text)).toEqual(message);
});
