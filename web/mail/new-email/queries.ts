import { queryOptions, useQuery } from '@tanstack/react-query';
import type { EmailDraft, NewEmailResult } from '#shared/records/emails.ts';
import type { EmailDraftChange } from '#shared/rules/emails.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString, readList } from '#web/foundation/api.ts';
import { useCan } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const emailDraftsQuery = queryOptions({
  queryKey: ['varno', 'email-drafts'],
  meta: { staleOn: { email_drafts: true } },
  queryFn: () => readList<EmailDraft>('/emails/drafts'),
});
/** Of all who send from the same mailboxes. Nothing for those who send none. */
export const useEmailDrafts = () => useQuery({ ...emailDraftsQuery, enabled: useCan()('ticket.work') });

const readAgain = () => appQueryCache.invalidateQueries(emailDraftsQuery);

export async function saveEmailDraft(id: string, draft: EmailDraftChange): Promise<EmailDraft> {
  try {
    return await apiRequest<EmailDraft>('PUT', `/emails/drafts/${id}`, draft);
  } finally {
    void readAgain();
  }
}

export async function deleteEmailDraft(id: string): Promise<void> {
  await apiRequest('DELETE', `/emails/drafts/${id}`);
  await readAgain();
}

/** As the request takes it; the rest has its usual values. */
type EmailToSend = {
  mailboxId: string;
  to: readonly string[];
  cc: readonly string[];
  bcc: readonly string[];
  subject: string;
  text: string;
  fileIds: readonly string[];
  priority: string;
  crmClientId: string | null;
  locked: { password: string; days: number } | null;
  clientKey: string;
  sendAt?: string;
  draft?: { id: string; seen: string | null };
};
export const sendEmail = (email: EmailToSend) => apiRequest<NewEmailResult>('POST', '/emails', email);

/** What became of it, for whoever never got the answer. */
export const emailAttempt = (clientKey: string) =>
  apiRequest<NewEmailResult>('GET', `/emails/attempt${queryString({ clientKey })}`);

/** One that the CRM has made ready. It goes at once. */
export const sendPreparedEmail = (id: string, email: Omit<EmailToSend, 'sendAt' | 'draft'>) =>
  apiRequest<NewEmailResult>('POST', `/crm/outbox/${id}/send`, email, { patience: LONG_PATIENCE_MS });
/** Answers whether it was sent before. */
export const cancelPreparedEmail = (id: string) =>
  apiRequest<{ sent: boolean }>('POST', `/crm/outbox/${id}/cancel`);

/** What the e-mail is about, in a few words. Halvo Qimo reads it for that. */
export const suggestSubject = async (text: string): Promise<string> =>
  (
    await apiRequest<{ subject: string }>(
      'POST',
      '/emails/suggest-subject',
      { text },
      { patience: LONG_PATIENCE_MS },
    )
  ).subject;

export const undoEmail = (holdId: string) => apiRequest('POST', `/emails/holds/${holdId}/undo`);
