import { resolve } from 'node:path';

/** What can be set from outside, all through the environment; an empty value counts as not set. */
const { VARNO_URL, VARNO_DESKTOP_REDIRECT, VARNO_DESKTOP_USER_DATA, VARNO_DESKTOP_REGISTER_LINKS } =
  process.env;

export const settings = {
  /** The server's address, without a slash at its end. */
  server: (VARNO_URL || 'http://127.0.0.1:4310').replace(/\/+$/, ''),
  /** Where the browser goes once a person has signed in there. */
  signInRedirect: VARNO_DESKTOP_REDIRECT || undefined,
  /** The folder of the app's own files, in place of the system's usual one. */
  userData: VARNO_DESKTOP_USER_DATA ? resolve(VARNO_DESKTOP_USER_DATA) : undefined,
  /** Makes a run from the source open the app's links too. */
  registerLinks: VARNO_DESKTOP_REGISTER_LINKS === '1',
};

/** The scheme of the links that open the app. */
export const LINK_SCHEME = 'halvovarno';

export const isMac = process.platform === 'darwin';
export const isWindows = process.platform === 'win32';
