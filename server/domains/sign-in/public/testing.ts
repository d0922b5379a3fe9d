/** Tests of signing in: a browser that keeps cookies and stops at each redirect, and the way through the account service. */
import type { openTestServer } from '#server/core/testing.ts';
import type { Me } from '#shared/records/me.ts';

export type TestBrowser = ReturnType<typeof openBrowser>;

/** `more`: what it sends besides, such as from which network it comes where a proxy tells that. */
export function openBrowser(server: ReturnType<typeof openTestServer>, more: Record<string, string> = {}) {
  const cookies = new Map<string, string>();
  const visit = async (path: string, form?: Record<string, string>) => {
    const cookie = [...cookies].map((pair) => pair.join('=')).join('; ');
    const body = form && new URLSearchParams(form).toString();
    const headers = { cookie, 'x-ketto-request': '1', ...more };
    const answer = await server.fetch(path, { method: form ? 'POST' : 'GET', headers, body });
    for (const line of answer.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
      if (value) cookies.set(name, value);
      else cookies.delete(name);
    }
    return { page: await answer.text(), goesTo: answer.headers.get('location') ?? '' };
  };
  const token = () => cookies.get('varno_session') ?? '';
  const me = async () => (await server.asking(token())<Me>('GET', '/me')).body;
  return { visit, me, token };
}

/** Answers where the browser is led once a person was chosen at the account service. */
export async function passAccount(browser: TestBrowser, userId: string, start: string): Promise<string> {
  const { goesTo } = await browser.visit(start);
  const { state = '', intent = '' } = Object.fromEntries(new URL(goesTo, 'http://localhost').searchParams);
  return (await browser.visit('/halvo-account/sign-in', { person: userId, state, intent })).goesTo;
}
