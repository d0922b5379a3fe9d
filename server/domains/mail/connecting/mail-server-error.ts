import type { MailError } from '#shared/records/messages.ts';

/** Why a mail server could not be used, in the one list of reasons that pages have words for. */
export class MailServerError extends Error {
  readonly reason: MailError;

  constructor(reason: MailError, options?: ErrorOptions) {
    super(reason, options);
    this.reason = reason;
  }
}

/** What libraries, sockets and TLS tell of a failure. */
type Failure = Error & {
  code?: string;
  responseCode?: number;
  authenticationFailed?: boolean;
  serverResponseCode?: string;
  /** In the server's words. */
  response?: unknown;
  tlsFailed?: boolean;
};

const REASONS: readonly [RegExp, MailError][] = [
  [/^(EAUTH|ENOAUTH|EOAUTH2)$/, 'auth_failed'],
  [/^NotFound$/, 'mailbox_missing'],
  [/TIMEOUT|ETIMEDOUT/, 'timeout'],
  [/CERT|TLS|SSL|SIGNED|SIGNATURE/, 'tls_failed'],
  [/^(EENVELOPE|EMESSAGE)$/, 'rejected'],
  [
    /^(ECONN|EHOST|ENET|ENOTFOUND|EAI_|EDNS|EPIPE|ESOCKET|NoConnection|ClosedAfter|StateLogout)/i,
    'connection_failed',
  ],
];

export function reasonOf(error: unknown): MailError {
  if (error instanceof MailServerError) return error.reason;
  const { code = '', responseCode, authenticationFailed, tlsFailed, message } = error as Failure;
  if (isBusy(error as Failure)) return 'connection_failed';
  if (authenticationFailed) return 'auth_failed';
  if (responseCode === 552 || message.startsWith('Message size larger')) return 'too_big';
  if (tlsFailed || (code === 'ESOCKET' && /certificate|\b(ssl|tls)\b/i.test(message))) return 'tls_failed';
  return REASONS.find(([codes]) => codes.test(code))?.[1] ?? 'unknown';
}

/** A server that cannot look at the password now, or has no room for one more connection, has not refused it. */
const isBusy = ({
  authenticationFailed,
  serverResponseCode = '',
  response,
  code,
  responseCode = 0,
}: Failure) =>
  /^(UNAVAILABLE|INUSE|LIMIT|SERVERBUG)$/.test(serverResponseCode) ||
  (authenticationFailed && /too many (\S+ )?connections|temporar/i.test(String(response))) ||
  (code === 'EAUTH' && isTryLater(responseCode));

/** What mail servers answer that would take it another time. */
export const isTryLater = (responseCode: number): boolean => responseCode >= 400 && responseCode < 500;
