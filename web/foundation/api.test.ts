/*
 * Checks how `apiRequest` and `uploadFile` turn answers of the server into values or errors, with
 * `window.fetch` replaced in each test that sends something. The cases go from readable answers
 * over broken, late and refused ones to query strings and answers that did not change. `answering`
 * sets up what comes back and `failure` describes the error that is expected.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { apiRequest, queryString, uploadFile } from './api.ts';

// Gives `fetch` back after each test, or an answer set up in one would reach the next.
afterEach(() => vi.restoreAllMocks());

/**
 * Each call of the mock gets the same `Response`, and a body can be read once: a test that sends
 * two requests sets up a second answer.
 */
const answering = (body: BodyInit | null, status: number) =>
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(body, { status }));
/**
 * Compares these four properties and no others, so the error may carry more. Without `fields`, an
 * empty list is expected.
 */
const failure = (status: number, code: string, message: string, fields: string[] = []) =>
  expect.objectContaining({ status, code, message, fields });
/**
 * The paths in `details` are expected back as `fields`, in the same order: `b.0`, then `a`.
 */
const refusal = JSON.stringify({
  error: { code: 'invalid', message: 'Too long.', details: [{ path: 'b.0' }, { path: 'a' }] },
});

// An empty 204 gives undefined, while a body that says `null` gives null.
test.each([
  [204, null, undefined],
  [200, 'null', null],
  [200, '[1]', [1]],
])('an answer %i with the body %j reads as %j', async (status, body, read) => {
  answering(body, status);
  expect(await apiRequest('DELETE', '/x')).toEqual(read);
});

/**
 * Status 0 stands for no usable answer, whether the request failed or a 200 came with a body that
 * is not whole JSON.
 */
const lost = failure(0, 'network', 'Could not reach Halvo CRM. Check your connection and try again.');

test.each([
  ['nothing', ''],
  ['half of it', '{"channels":[{"id":'],
  ['the page of a proxy', '<p>Please sign in to the hotel’s network.</p>'],
])('an answer that is %s is none', async (_, body) => {
  answering(body, 200);
  await expect(apiRequest('POST', '/x')).rejects.toEqual(lost);
  answering(body, 200);
  await expect(uploadFile('/files', new File(['a'], 'a.txt'))).rejects.toEqual(lost);
});

test('a request that is never answered is lost after a time, later when there is much to send', async () => {
  vi.useFakeTimers();
  // Never answers by itself: it rejects when the request's signal is aborted, so what ends it must
  // be the caller's own time limit.
  vi.spyOn(window, 'fetch').mockImplementation(
    (_, request) =>
      new Promise((_resolve, reject) =>
        request?.signal?.addEventListener('abort', () => reject(new Error())),
      ),
  );
  const state = { reply: 'waits', upload: 'waits' };
  apiRequest('POST', '/x').catch(() => (state.reply = 'lost'));
  uploadFile('/files', new File(['a'.repeat(1e6)], 'a.txt')).catch(() => (state.upload = 'lost'));
  // At 29 seconds both wait. At 31 the small request is lost, while the upload of a million bytes
  // still has time; by 331 it is lost as well.
  await vi.advanceTimersByTimeAsync(29_000);
  expect(state).toEqual({ reply: 'waits', upload: 'waits' });
  await vi.advanceTimersByTimeAsync(2000);
  expect(state).toEqual({ reply: 'lost', upload: 'waits' });
  await vi.advanceTimersByTimeAsync(300_000);
  expect(state.upload).toBe('lost');
  // Restoring the mocks does not bring the real clock back, so it is done here.
  vi.useRealTimers();
});

test('a page that shows another organization than the one at work asks who is there, in apps, too, and takes nothing for gone', async () => {
  const asked = vi.fn();
  addEventListener('varno:sign-in-missing', asked, { once: true });
  answering('{"error":{"code":"other_member","message":"Somebody else is at work."}}', 409);
  // The server says 409, but the caller gets 401, and the event is fired as for a missing sign-in.
  // The code and the message stay those of the server.
  await expect(apiRequest('POST', '/x')).rejects.toEqual(
    failure(401, 'other_member', 'Somebody else is at work.'),
  );
  expect(asked).toHaveBeenCalledOnce();
});

// A body without a readable error, be it HTML or `null`, gives the code `internal` and general
// words; the status is kept.
test.each([
  [500, '<h1>Error</h1>', failure(500, 'internal', 'Something went wrong.')],
  [502, 'null', failure(502, 'internal', 'Something went wrong.')],
  [422, refusal, failure(422, 'invalid', 'Too long.', ['b.0', 'a'])],
])('an answer %i with the body %j fails with what it tells', async (status, body, error) => {
  answering(body, status);
  await expect(apiRequest('POST', '/x')).rejects.toEqual(error);
});

test('no answer names the product, and a file that is too large its limit', async () => {
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('offline'));
  await expect(apiRequest('GET', '/x')).rejects.toEqual(lost);
  const sent = answering('', 413);
  await expect(uploadFile('/files', new File(['a'], 'Café plan.pdf'))).rejects.toEqual(
    failure(413, 'internal', 'This is too large for this server.'),
  );
  // The name travels in a header, which cannot hold all characters, so it is percent-encoded: é
  // becomes %C3%A9 and the space %20.
  expect(new Headers(sent.mock.lastCall?.[1]?.headers).get('x-file-name')).toBe('Caf%C3%A9%20plan.pdf');
  // One megabyte over the limit. The mocked answer is still the empty 413 from above, so the 25 MB
  // in the message cannot come from the server.
  const large = new File([new Uint8Array(26 * 1024 * 1024)], 'film.mp4');
  await expect(uploadFile('/files', large)).rejects.toEqual(
    failure(413, 'internal', 'The file is larger than 25 MB.'),
  );
});

test('a query holds what has a value', () => {
  // Zero is a value and stays; the empty text, false and null are left out. With nothing left
  // there is no question mark either.
  expect(queryString({ q: '', page: 0, done: false, x: null, who: 'a b' })).toBe('?page=0&who=a+b');
  expect(queryString({})).toBe('');
});

test('what did not change since is not sent again', async () => {
  const fetched = vi.spyOn(window, 'fetch');
  const answer = (text: string, etag: string) => new Response(text, { headers: { etag } });
  fetched.mockResolvedValueOnce(answer('{"a":1}', '"1"'));
  fetched.mockResolvedValueOnce(new Response(null, { status: 304 }));
  fetched.mockResolvedValueOnce(answer('{"a":2}', '"2"'));
  const ask = () => apiRequest('GET', '/tickets');
  const first = await ask();
  // `toBe` asks for the very same object: after a 304 the caller gets the earlier result, not an
  // equal copy.
  expect(await ask()).toBe(first);
  expect(await ask()).toEqual({ a: 2 });
  const asked = fetched.mock.calls.map(([, request]) => new Headers(request?.headers).get('if-none-match'));
  // The first request has no tag to send. The third still sends "1", because the 304 before it
  // brought no new one.
  expect(asked).toEqual([null, '"1"', '"1"']);
});
