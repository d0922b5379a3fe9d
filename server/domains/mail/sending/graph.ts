/**
 * Microsoft's own way to send: the whole e-mail in one request. It reads there who gets it, and takes out the line with those of
 * whom nobody else is to learn.
 */
import { askProvider } from '#server/domains/consents/public/asking.ts';
import { reasonOf } from '../connecting/mail-server-error.ts';
import { composed } from './compose.ts';
import type { AddressedMail, SmtpOutcome } from './smtp.ts';

const ADDRESS = 'https://graph.microsoft.com/v1.0/me/sendMail';

const ANSWER_MS = 20_000;
/** In bytes a millisecond. */
const SLOWEST_LINE = 25;

export async function sendByGraph(token: string, mail: AddressedMail): Promise<SmtpOutcome> {
  let status: number;
  try {
    const body = (await composed(mail)).toString('base64');
    const answer = await askProvider('microsoft', ADDRESS, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'text/plain' },
      body,
      signal: AbortSignal.timeout(ANSWER_MS + Math.ceil(body.length / SLOWEST_LINE)),
    });
    status = answer.status;
  } catch (error) {
    // It may have the whole e-mail, and never told what it did with it.
    const mayHaveIt = /^(ETIMEDOUT|ECONNRESET)$/.test((error as { code?: string }).code ?? '');
    return { delivery: 'failed', deliveryError: mayHaveIt ? 'interrupted' : reasonOf(error) };
  }
  if (status < 300) return { delivery: 'sent' };
  console.error(`An e-mail was not taken by Microsoft: ${status}`);
  if (status === 401 || status === 403) return { delivery: 'failed', deliveryError: 'auth_failed' };
  if (status === 429) return { delivery: 'failed', deliveryError: 'rejected', isForLater: true };
  if (status === 413) return { delivery: 'failed', deliveryError: 'too_big' };
  return { delivery: 'failed', deliveryError: status < 500 ? 'rejected' : 'connection_failed' };
}
