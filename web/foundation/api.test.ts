import { expect, test, vi } from 'vitest';
import { apiRequest } from './api.ts';

test('what did not change since is not sent again', async () => {
  const fetched = vi.spyOn(window, 'fetch');
  const answer = (text: string, etag: string) => new Response(text, { headers: { etag } });
  fetched.mockResolvedValueOnce(answer('{"a":1}', '"1"'));
  fetched.mockResolvedValueOnce(new Response(null, { status: 304 }));
  fetched.mockResolvedValueOnce(answer('{"a":2}', '"2"'));
  const ask = () => apiRequest('GET', '/tickets');
  const first = await ask();
  expect(await ask()).toBe(first);
  expect(await ask()).toEqual({ a: 2 });
  const asked = fetched.mock.calls.map(([, request]) => new Headers(request?.headers).get('if-none-match'));
  expect(asked).toEqual([null, '"1"', '"1"']);
});
