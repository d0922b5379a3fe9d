/** What a browser is told besides pages: where to go next, and what to remember. */
import type { Device } from '#server/core/accounts.ts';
import { deviceLabel } from '#shared/texts/device-label.ts';

export const browserOf = (request: Request): Device => ({
  kind: 'browser',
  name: deviceLabel(request.headers.get('user-agent') ?? ''),
});

export function redirect(location: string, ...cookies: string[]): Response {
  const headers = new Headers({ location, 'cache-control': 'no-store' });
  for (const value of cookies) headers.append('set-cookie', value);
  return new Response(null, { status: 303, headers });
}

/**
 * For a frame in another website's page. Browsers send it there alone, and only over TLS or on this very computer. Other sites'
 * scripts could send requests with it, which lack the header that every change has to bring.
 */
export const frameCookie = (name: string, value: string, seconds: number): string =>
  `${name}=${value}; Path=/; Max-Age=${seconds}; HttpOnly; Secure; SameSite=None; Partitioned`;
