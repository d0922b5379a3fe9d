/** What pages get of a phone: Android's here, and what it lacks. */
import { beforeEach, expect, test, vi } from 'vitest';
import { PUBLIC_SERVER } from '#shared/vocabulary/public-server.ts';
import { installPhone } from './testing.ts';

/**
 * Keyed by the path below `/api/v1`, as in `/files/a`. Each entry is a function, because the body
 * of a `Response` can be read only once.
 */
let answers: Record<string, () => Response>;
const asked: string[] = [];
// An address without an entry gets a 404, so a test for a file that cannot be had needs no answer
// of its own.
vi.stubGlobal('fetch', async (address: string) => {
  asked.push(address);
  return answers[address.replace(`${PUBLIC_SERVER}/api/v1`, '')]?.() ?? new Response('', { status: 404 });
});
/**
 * Comes before the imports below: `native-plugins.ts` reads the platform once, while it loads.
 */
const phone = installPhone('android');
const { phoneHost } = await import('./host.ts');
const { holdToken } = await import('./session.ts');
const { clearPhoneFiles } = await import('./kept/clear-files.ts');

const id = '11111111-1111-4111-8111-111111111111';
const picture = () => new Response('a picture', { headers: { 'content-type': 'image/png' } });

beforeEach(async () => {
  answers = {};
  phone.calls.length = 0;
  // The modules are loaded once for all tests, so the addresses and links in their maps must go
  // too, or one test would get another's picture.
  await clearPhoneFiles();
  await holdToken('first');
  // Last, so that no request made while setting up is counted in a test.
  asked.length = 0;
});

test('what Android lacks is missing', () => {
  const { markUp, recentPhotos, loadPhotos, openSettings, recorder, calls } = phoneHost;
  expect([markUp, recentPhotos, loadPhotos, openSettings, recorder]).toEqual(Array(5).fill(undefined));
  expect(calls).toMatchObject({ nativeAudio: false, unlock: expect.any(Function) });
  expect(calls).not.toHaveProperty('ringback');
});

test('a small picture is fetched once, and shown from the phone also after a new start', async () => {
  const address = `/api/v1/files/${id}?thumb=1`;
  answers[`/files/${id}?thumb=1`] = picture;
  // The second call finds the promise of the first in the map of addresses, so both share one
  // request.
  const found = await Promise.all([phoneHost.localUrl(address), phoneHost.localUrl(address)]);
  expect(new Set(found)).toEqual(new Set([expect.stringContaining(`kept-pictures/${id}-thumb.png`)]));
  expect(asked).toHaveLength(1);
  await clearPhoneFiles();
  expect([...phone.files.keys()]).toEqual([]);
});

test('a picture that comes once its person has left stays nowhere', async () => {
  // Holds the write open after the file is there, which leaves a gap in which the token can
  // change.
  const { promise, resolve } = Promise.withResolvers<void>();
  phone.answers['Filesystem.writeFile'] = async ({ path, data }: { path: string; data: string }) => {
    phone.files.set(path, { data, mtime: 1 });
    await promise;
    return { uri: path };
  };
  answers[`/files/${id}?view=1`] = picture;
  // A picture that is not kept is shown from memory instead, so the fallback needs an answer here.
  URL.createObjectURL = () => 'blob:shown';
  const found = phoneHost.localUrl(`/api/v1/files/${id}?view=1`);
  // Once the write has begun, `keep` has already noted the first token as the owner.
  await vi.waitFor(() => expect(phone.files.size).toBe(1));
  await holdToken('somebody else');
  resolve();
  await found;
  // `beforeEach` does not reset these answers, so this one would hold for the later tests.
  delete phone.answers['Filesystem.writeFile'];
  expect(phone.files.size).toBe(0);
});

test('files that are still checked, or not to be had, are told in words', async () => {
  answers['/files/a'] = () => new Response('', { status: 409 });
  await expect(phoneHost.openFile('/api/v1/files/a', 'a.pdf')).rejects.toThrow(
    'still being checked for viruses',
  );
  await expect(phoneHost.openFile('/api/v1/files/b', 'b.pdf')).rejects.toThrow(
    'The file could not be opened.',
  );
});

test('a long Chinese name fits what phones take, and keeps its end', async () => {
  answers['/files/a'] = picture;
  // 184 characters are cut to the last 120, which take 116 × 3 + 4 = 352 bytes. More go from the
  // front until 75 × 3 + 4 = 229 are left. With 13 digits of time and a hyphen the name has 243.
  await phoneHost.openFile('/api/v1/files/a', `${'报价单'.repeat(60)}.pdf`);
  const [path = ''] = phone.files.keys();
  expect(path).toMatch(/报价单\.pdf$/);
  expect(new TextEncoder().encode(path.replace('files/', '')).length).toBeLessThanOrEqual(255);
});

test('several files go to the gallery, and to the share sheet of a phone that is too old', async () => {
  answers['/files/a'] = picture;
  const files = [1, 2, 3].map((n) => ({ url: '/api/v1/files/a', name: `a/${n}.png`, mime: 'image/png' }));
  const progress: string[] = [];
  const save = () => phoneHost.saveAll(files, (done, total) => progress.push(`${done}/${total}`));
  phone.answers['VarnoSave.toGallery'] = () => ({ saved: 3 });
  expect(await save()).toBe(3);
  // Progress is told before each file and once more after the last.
  expect(progress).toEqual(['0/3', '1/3', '2/3', '3/3']);
  expect(phone.files.size).toBe(0);
  phone.answers['VarnoSave.toGallery'] = () => {
    // Only this code leads on to the share sheet. Any other failure would reach the caller.
    throw { message: 'Too old', code: 'OLD_ANDROID' };
  };
  expect(await save()).toBeUndefined();
  expect(phone.told('Share', 'share')).toMatchObject([
    { title: '3 files', files: [expect.stringMatching(/1-a_1\.png$/), expect.anything(), expect.anything()] },
  ]);
});

test('uploads are kept alive with one notice for each step', async () => {
  await Promise.all([40, 41, 41].map((percent) => phoneHost.keepSending({ active: 2, percent })));
  await phoneHost.keepSending({ active: 0, percent: 0 });
  // Five calls make three notices: the second 41 and the second 0 change nothing.
  await phoneHost.keepSending({ active: 0, percent: 0 });
  expect(phone.told('VarnoUpload', 'keep').map(({ title }) => title)).toEqual([
    'Sending 2 files · 40%',
    'Sending 2 files · 41%',
    'Sending 0%',
  ]);
});

test('a photo of unknown size is read to its end', async () => {
  const { readNativeFile } = await import('./photos/read-native-file.ts');
  vi.spyOn(console, 'warn').mockReturnValue();
  phone.files.set('photo', { data: btoa('x'.repeat(5 * 1024 * 1024)), mtime: 1 });
  // A size of 0 stands for unknown here, so it must not be taken for an empty file.
  const file = await readNativeFile({ path: 'file:///phone/photo', name: 'a.jpg', size: 0 });
  expect(file.size).toBe(5 * 1024 * 1024);
});

test('slides for a second screen lie under a harmless name', async () => {
  // Both dots, the slash and the space each become an underscore, so the name cannot lead out of
  // `present`.
  await phoneHost.display?.stageFile(new ArrayBuffer(1), '../a b');
  expect([...phone.files.keys()]).toContain('present/___a_b.pdf');
});
