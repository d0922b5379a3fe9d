import { apiRequest } from '../api.ts';
import { varnoDesktop } from '../host.ts';

type Finish = { connected: string; again?: boolean } | { connectError: string };

/**
 * Connects a mailbox through the system browser, from the address that the server gave. Answers the query for the
 * mailboxes page, or nothing when the person broke off.
 */
export async function finishDesktopMailConnect(
  startUrl: string,
): Promise<Record<string, string> | undefined> {
  const consent = await varnoDesktop?.connectMailbox(startUrl);
  if (!consent) return undefined;
  const finish = await apiRequest<Finish>('POST', '/mail-connect/finish', consent);
  if (!('connected' in finish)) return { connect_error: finish.connectError };
  return { connected: finish.connected, ...(finish.again && { again: '1' }) };
}
