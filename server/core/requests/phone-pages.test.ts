/*
 * Asks a test server as pages of several origins would, and compares the status with the headers
 * by which a browser decides whether a page may read the answer.
 */
import { expect, test } from 'vitest';
import { openTestServer } from '../testing.ts';

const server = openTestServer();

test('the pages of the phone app may read answers and their etag, those of other sites nothing', async () => {
  const { token } = server.join(server.organization(), 'Ann');
  const ask = async (origin: string, request: RequestInit = {}) => {
    const headers = { origin, 'x-ketto-request': '1', ...(request.headers as object) };
    const answer = await server.fetch('/api/v1/me', { ...request, headers });
    const told = (name: string) => answer.headers.get(`access-control-${name}`);
    return [answer.status, told('allow-origin'), told('expose-headers'), told('allow-credentials')];
  };
  const signedIn = { headers: { authorization: `Bearer ${token}` } };
  const asking = {
    method: 'OPTIONS',
    headers: {
      'access-control-request-method': 'PUT',
      'access-control-request-headers': 'authorization,x-ketto-request',
    },
  };
  for (const phone of ['https://localhost', 'capacitor://localhost']) {
    // No credentials are allowed, since phones send a token and no cookie.
    expect(await ask(phone, signedIn)).toEqual([200, phone, 'date,etag,x-varno-place', null]);
    expect(await ask(phone, asking)).toEqual([204, phone, 'date,etag,x-varno-place', null]);
  }
  // The server still answers 200; without `allow-origin`, the browser keeps the answer from the
  // page.
  expect(await ask('https://localhost.evil.example', signedIn)).toEqual([200, null, null, null]);
  // Origins have to match whole, so `http` in place of `https` is already another site.
  expect(await ask('http://localhost', asking)).toEqual([404, null, null, null]);
});
