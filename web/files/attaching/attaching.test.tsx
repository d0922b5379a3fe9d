import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { AttachButton } from '../public/sending/attach-button.tsx';
import { BigVideoSheet } from './big-video-sheet.tsx';

// No video is decoded here: each file lasts 240,000 ms, which is the four minutes of the first
// test, and no frames are drawn.
vi.mock('./video-frames.ts', () => ({
  videoDuration: () => Promise.resolve(240_000),
  showFrames: () => Promise.resolve(),
}));
// The big video sheet makes an object URL when it opens and revokes it when it goes.
Object.assign(URL, { createObjectURL: () => 'blob:film', revokeObjectURL: () => {} });
// Moving a trim slider pauses the preview, so pause has to be callable.
HTMLMediaElement.prototype.pause = () => {};

/**
 * Finding waits for the button to appear, which matters for those that come only after a promise
 * has settled.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }));

test('a video of four minutes is too long even as a smaller copy, and goes as a part', async () => {
  const onChoose = vi.fn();
  const file = new File(['film'], 'film.mp4');
  // The file holds four bytes and only claims to have 250 MB.
  Object.defineProperty(file, 'size', { value: 250 * 1024 * 1024 });
  render(<BigVideoSheet video={{ key: 'u1', file }} canLink={false} onChoose={onChoose} />);
  const smaller = await screen.findByRole('button', {
    name: /Too long to fit, even smaller. Trim it instead./,
  });
  expect(smaller).toHaveProperty('disabled', true);
  expect(screen.getByRole('heading').textContent).toBe('This video is 250 MB. Videos can be up to 100 MB.');
  await press(/^Trim it/);
  // Trimming opens with the longest part from the start that fits, here 3:12 of the 4:00.
  expect(screen.getByText('0:00 to 3:12 · about 95 MB')).toBeTruthy();
  // With the end at 240,000 the whole video is chosen again, which is too much. Moving the start
  // to 120,000 leaves two minutes, and those can be sent.
  fireEvent.change(screen.getByRole('slider', { name: 'End' }), { target: { value: 240_000 } });
  expect(screen.getByRole('alert').textContent).toBe('Still over 100 MB. Make it shorter.');
  fireEvent.change(screen.getByRole('slider', { name: 'Start' }), { target: { value: 120_000 } });
  await press('Send');
  expect(onChoose).toHaveBeenCalledWith({ kind: 'trim', range: { startMs: 120_000, endMs: 240_000 } });
});

test('a phone’s recent photos are attached in the order in which they are picked', async () => {
  const photos = ['a', 'b'].map((id) => ({ id, thumb: `blob:${id}`, video: id === 'b', seconds: 65 }));
  // Photos come only once asking is allowed, so the sheet first shows the tile that asks.
  const recentPhotos = vi.fn((mayAsk: boolean) =>
    Promise.resolve(mayAsk ? { access: 'full' as const, photos } : { access: 'prompt' as const, photos: [] }),
  );
  // This promise stays open until the test resolves it, which leaves time to check the sheet while
  // it is busy.
  const loaded = Promise.withResolvers<{ files: File[]; tooLarge: { name: string; size: number }[] }>();
  const loadPhotos = vi.fn(() => loaded.promise);
  pretendPhone({ platform: 'ios', recentPhotos, loadPhotos });
  const uploads = { add: vi.fn(() => true), refuse: vi.fn() };
  render(<AttachButton uploads={uploads} />);
  await press('Attach files');
  await press('Show recent photos');
  // The second item is picked first, so the ids are expected as b, a and not in the order of the
  // grid.
  await press('Video, 1:05, 2 of 2');
  await press('Photo, 1 of 2');
  await press('Attach 2 items');
  expect(loadPhotos).toHaveBeenCalledWith(['b', 'a'], expect.anything());
  // Whoever leaves now would not know what becomes of them.
  for (const name of ['View library', 'Take a photo or video']) {
    expect(screen.getByRole('button', { name })).toHaveProperty('disabled', true);
  }
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' });
  expect(screen.getByRole('dialog')).toBeTruthy();
  const photo = new File(['photo'], 'a.jpg');
  loaded.resolve({ files: [photo], tooLarge: [{ name: 'b.mov', size: 200 }] });
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(uploads.add).toHaveBeenCalledWith([photo]);
  expect(uploads.refuse).toHaveBeenCalledWith([{ name: 'b.mov', size: 200 }]);
});
