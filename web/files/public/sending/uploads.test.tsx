/*
 * Checks how `useUploads` keeps a named list between composers, and which pastes become
 * attachments. The first test is one long story: each step builds on the lists that the steps
 * before it left behind, so their order matters.
 */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { pasteFilesHandler } from './paste-files.ts';
import { useUploads } from './uploads.ts';

const note = new File(['Hello'], 'note.txt');

test('whoever comes back to a text finds its files, also those that were on their way', async () => {
  // Held back until the first composer is gone, so the file is surely still on its way when it
  // unmounts.
  const answer = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => answer.promise);
  const open = (keptAs?: string) => renderHook(() => useUploads({ keptAs }));
  const first = open('reply 1');
  act(() => void first.result.current.add([note]));
  expect(first.result.current.busy).toBe(true);
  first.unmount();
  answer.resolve(Response.json({ id: 'note', name: 'note.txt' }));

  const again = open('reply 1');
  await waitFor(() => expect(again.result.current.ready).toEqual([{ id: 'note', name: 'note.txt' }]));
  expect([open('reply 2').result.current.count, open().result.current.count]).toEqual([0, 0]);
  act(() => again.result.current.clear());
  again.unmount();
  const left = open('reply 1');
  expect(left.result.current.count).toBe(0);
  left.unmount();
  // As those of a large folder that somebody dropped before they left.
  left.result.current.add([note]);
  // The late `add` put its list back under the name, which is why a new composer finds the file.
  const back = open('reply 1');
  expect(back.result.current.count).toBe(1);
  act(() => back.result.current.removeAll());
  back.unmount();
  const backAgain = open('reply 1');
  // `back` is unmounted and its list was let go when empty, so its `add` has to reach the list
  // that `backAgain` now holds.
  act(() => void back.result.current.add([note]));
  expect(backAgain.result.current.count).toBe(1);
  vi.unstubAllGlobals();
});

test.each([
  ['a picture', ['Files'], true],
  ['a picture of a web page', ['text/html', 'Files'], true],
  ['a file, with its name', ['text/plain', 'Files'], true],
  ['cells of a table, with a picture of them', ['text/plain', 'text/html', 'Files'], false],
])('%s is attached when it is pasted', (_, types, isAttached) => {
  const add = vi.fn();
  render(<textarea onPaste={pasteFilesHandler(add)} />);
  // `fireEvent` gives false when the handler prevented the default, so `goesOn` tells whether the
  // text box gets the paste.
  const goesOn = fireEvent.paste(screen.getByRole('textbox'), { clipboardData: { types, files: [note] } });
  expect([add.mock.calls, goesOn]).toEqual(isAttached ? [[[[note]]], false] : [[], true]);
});
