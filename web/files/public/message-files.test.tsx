/*
 * Renders `MessageFiles` with made-up records and checks what a reader finds: the number of tiles,
 * the labels and the progress of a film. The last test feeds one tile from two sides, with server
 * events through `takeLiveEvent` and with an upload in this window through `startUpload`.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { FileInfo } from '#shared/records/files.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { takeLiveEvent } from '#web/foundation/live/live-events.ts';
import { type Road, startUpload } from '../uploads/upload-store.ts';
import { MessageFiles } from './message-files.tsx';

const MB = 1024 * 1024;
/**
 * The name doubles as the id, so names must differ within a test: ids serve as React keys and tie
 * live events to their file. `more` comes last and overrides the defaults.
 */
const stored = (name: string, more: Partial<FileInfo> = {}): FileInfo => ({
  id: name,
  name,
  size: 10 * MB,
  kind: kindFromName(name),
  scan: 'clean',
  viewable: false,
  ...more,
});
const photo = (name: string) => stored(name, { viewable: true });

const show = (files: FileInfo[]) =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MessageFiles files={files} />
    </QueryClientProvider>,
  );

test('seven pictures show as six, the last of which tells of the rest', () => {
  show(['1', '2', '3', '4', '5', '6', '7'].map((name) => photo(`${name}.png`)));
  const grid = screen.getByRole('group', { name: '7 pictures and videos' });
  // Six of the seven get a tile, which leaves 7 - 6 = 1 for the label of the last.
  expect(grid.children).toHaveLength(6);
  expect(grid.lastElementChild?.ariaLabel).toBe('Open 6.png, and 1 more');
  expect(screen.getByRole('button', { name: 'Save all 7 pictures' })).toBeTruthy();
});

test('each file shows as what it is', () => {
  show([
    stored('tape.webm'),
    stored('note.m4a', { playable: 'audio' }),
    stored('plan.pdf', { scan: 'not_scanned' }),
    stored('new.pdf', { scan: 'pending' }),
    stored('late.pdf', { arriving: { state: 'arriving', received: 0 } }),
    photo('photo.jpg'),
  ]);
  // Buttons are collected before links, so the list below is not in page order. `new.pdf` and
  // `late.pdf` add nothing to it, as neither can be opened yet.
  const labels = [...screen.getAllByRole('button'), ...screen.getAllByRole('link')].map(
    ({ ariaLabel, title }) => ariaLabel ?? title,
  );
  expect(labels).toEqual([
    'Open photo.jpg',
    'Open plan.pdf, PDF, 10 MB',
    'Play note.m4a',
    'Playback speed 1 times. Change speed',
    'tape.webm, getting it ready to play',
    'Download note.m4a',
    'Download tape.webm',
  ]);
  expect(screen.getByText('PDF · 10 MB · not virus-scanned (development)')).toBeTruthy();
  expect(screen.getByText('PDF · 10 MB · being checked for viruses, opens shortly')).toBeTruthy();
});

test('a film on its way tells how far it is, and goes on after a stop', async () => {
  const film = stored('film.mp4', { arriving: { state: 'arriving', received: MB } });
  const hear = (state: string, received: number) =>
    act(() => takeLiveEvent({ type: 'file', fileId: film.id, state, received }, () => {}));
  show([film]);
  expect(screen.getByText('Still sending · 10%')).toBeTruthy();
  hear('arriving', 2.5 * MB);
  expect(screen.getByText('Still sending · 25%')).toBeTruthy();

  // This road reports 3.4 MB at once and then stays open until its signal aborts, so the test
  // decides when sending stops. Of 10 MB, that reads as 3 in the text and 34 in the progress bar.
  const road = vi.fn<Road>(
    (tell, signal) =>
      new Promise((_, reject) => {
        tell({ dto: film, received: 3.4 * MB });
        signal.addEventListener('abort', reject);
      }),
  );
  act(() => void startUpload(new File([], film.name), road));
  expect(screen.getByText('Sending · 3 of 10 MB')).toBeTruthy();
  expect(screen.getByRole('progressbar', { name: 'Sending film.mp4' }).ariaValueNow).toBe('34');
  // The awaited `act` lets the rejection that the click causes settle before the next line looks
  // for the stopped state.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Stop sending' })));
  fireEvent.click(screen.getByRole('button', { name: 'Sending stopped at 34% · Tap to carry on' }));
  expect(road).toHaveBeenCalledTimes(2);

  hear('failed', 0);
  expect(screen.getByRole('alert').textContent).toBe('This file did not arrive.');
});
