/** What a browser is told besides pages: where to go next, and what to remember. */
import { isEncrypted } from '#server/core/settings.ts';

export function redirect(location: string, ...cookies: string[]): Response {
  const headers = new Headers({ location, 'cache-control': 'no-store' });
  for (const value of cookies) headers.append('set-cookie', value);
  return new Response(null, { status: 303, headers });
}

/** Other sites' forms and scripts do not send it along; it is forgotten after `seconds`. */
export function cookie(name: string, value: string, path: string, seconds: number): string {
  const secure = isEncrypted() ? '; Secure' : '';
  return `${name}=${value}; Path=${path}; Max-Age=${seconds}; HttpOnly; SameSite=Lax${secure}`;
}
