/** What a push is about, and the screen to which it leads. */

const FIELDS = [
  'kind',
  'notificationId',
  'orgId',
  'ticketId',
  'conversationId',
  'threadId',
  'messageId',
  'meetingId',
  'checkinId',
  'offerId',
] as const;
type PushData = Partial<Record<(typeof FIELDS)[number], string>>;

/** Some push services carry only texts, others put everything into one record. */
export function pushDataIn(data: unknown): PushData {
  const { varno, ...itself } = (data ?? {}) as Record<string, unknown>;
  // A `varno` record wins over the fields beside it. Without one, the fields are read from the top
  // level.
  const told = (typeof varno === 'object' && varno ? varno : itself) as Record<string, unknown>;
  // Names outside `FIELDS`, empty texts and values that are not texts drop out here, so a number
  // as an id counts as missing.
  return Object.fromEntries(FIELDS.map((name) => [name, told[name]]).filter(([, text]) => isText(text)));
}

const isText = (value: unknown) => typeof value === 'string' && value !== '';

/** Of an organization or a meeting. */
export const isLongId = (id = ''): boolean => /^[\da-f-]{36}$/i.test(id);
/**
 * Only hex digits and dashes may enter a path. `../../evil` becomes an empty text and counts as no
 * id.
 */
const idIn = (id = ''): string => (/^[\da-f-]{8,64}$/i.test(id) ? id : '');

/** Nothing for news that have no screen. */
export function pushRoute(data: PushData): string | undefined {
  const { kind, meetingId } = data;
  const isOfMeeting = kind === 'sibbo_summary' || kind === 'sibbo_minutes';
  const [checkin, offer, ticket] = [data.checkinId, data.offerId, data.ticketId].map(idIn);
  const [conversation, thread, message] = [data.conversationId, data.threadId, data.messageId].map(idIn);
  // The order decides when several fields are present: kinds with their own screen come first, and
  // a ticket goes before its conversation.
  if (kind === 'sign_in_approval') return '/app/approve-sign-in';
  if (isOfMeeting && isLongId(meetingId)) return `/app?sibbo-meeting=${meetingId}`;
  if (kind === 'drafts_ready') return '/app/inbox?view=drafts';
  if (kind === 'mailbox_request' || kind === 'mailbox_decided' || kind === 'mailbox_failing')
    return '/app/mailboxes';
  if (kind === 'checkin' || checkin) return '/app/ketto-ai?view=decide&open=checkin';
  if (kind === 'suggestion' || offer) return '/app/ketto-ai?open=routing';
  if (ticket) return `/app/tickets/${ticket}`;
  if (!conversation) return undefined;
  // A thread wins over a message. With neither, this is an empty text and the path ends after the
  // conversation.
  const place = thread ? `?thread=${thread}` : message && `#msg-${message}`;
  return `/app/chat/${conversation}${place}`;
}
