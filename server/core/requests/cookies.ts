import { isEncrypted } from '../settings.ts';

/** Other sites' forms and scripts do not send it along; it is forgotten after `seconds`. */
export function cookie(name: string, value: string, path: string, seconds: number): string {
  const secure = isEncrypted() ? '; Secure' : '';
  return `${name}=${value}; Path=${path}; Max-Age=${seconds}; HttpOnly; SameSite=Lax${secure}`;
}
