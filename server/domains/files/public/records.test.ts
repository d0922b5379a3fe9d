/*
 * Checks that a picture which nothing could draw stays due and is made by a later
 * `prepareDueFiles`. `shownPicture` is a mock that first fails and then succeeds, while the files
 * and their `picturesDue` marks go through the real code.
 */
import { expect, test, vi } from 'vitest';
import { NothingDraws } from '#server/core/files/pictures.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile, fileInfo, prepareDueFiles } from './records.ts';

const shownPicture = vi.hoisted(() => vi.fn());
// `vi.mock` runs before the imports, so its factory can only use a mock that `vi.hoisted` made.
// The rest of the module stays real, because `prepareToShow` tests errors against its
// `NothingDraws`.
vi.mock('#server/core/files/pictures.ts', async (original) => ({
  ...(await original<object>()),
  shownPicture,
}));

const server = openTestServer();

test('a picture that nothing could draw is made by a later start', async () => {
  const told = vi.spyOn(console, 'warn').mockImplementation(() => {});
  shownPicture.mockRejectedValue(new NothingDraws('Pictures cannot be drawn at the moment.'));
  const organizationId = server.organization();
  const { id } = await addFile([Buffer.from('…')], { organizationId, name: 'a.png', uploadedById: null });
  // This run fails too. It clears `picturesDue` before it tries, so the caught `NothingDraws` has
  // to set it again, or the next run would not find the file.
  await prepareDueFiles(() => {});
  expect(fileInfo(id).viewable).toBe(false);

  shownPicture.mockResolvedValue({ kind: 'jpeg', width: 1, height: 1, content: Buffer.from('…') });
  await prepareDueFiles(() => {});
  expect(fileInfo(id).viewable).toBe(true);
  told.mockRestore();
});
