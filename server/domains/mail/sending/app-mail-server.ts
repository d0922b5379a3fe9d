/*
 * Builds the login for the app's own e-mails from the settings; without a user, the address serves
 * as username.
 */
import { settings } from '#server/core/settings.ts';
import type { PasswordLogin } from '../connecting/mail-servers.ts';
import { serverFrom } from '../connecting/server-from.ts';

/** Sends what comes from the app itself. */
export function appMailServer(): PasswordLogin {
  const { address, smtp, user, password } = settings.appMail;
  return { ...serverFrom(smtp, 'smtp'), username: user || address, password };
}
