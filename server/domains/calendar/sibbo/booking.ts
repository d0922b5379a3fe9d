/**
 * Appointments in the CRM, as Sibbo proposes them. With a reply to a customer, the appointment is booked first; only then the reply
 * waits to leave, and Undo takes both back.
 */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction, undoForADay } from '#server/core/assistant.ts';
import { Refusal } from '#server/core/refusal.ts';
import { isUnreachable } from '#server/domains/crm/public/ask.ts';
import { clientForCard } from '#server/domains/crm/public/client-facts.ts';
import { needLink } from '#server/domains/crm/public/link.ts';
import {
  bookAppointment,
  cancelAppointment,
  cancelAppointmentSoon,
} from '#server/domains/crm/public/schedule.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import { needUnanswered, replying } from '#server/domains/tickets/public/sibbo-replies.ts';
import type { ActionCards } from '#shared/records/sibbo.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import { clashAt } from './events.ts';
import { hasPlace, type Written, withPlaces, withTime } from './time-in-reply.ts';

type Payload = ActionPayload<'crm.appointment'>;
type Client = { id: string; name: string };
type Found = { client: Client | null; clash: ActionCards['crm.appointment']['clash'] };
/**
 * What a card remembers beyond what it shows. A later edit hands it back as `earlier`, so the
 * client need not be asked for again and the reply can be written anew for another time.
 */
type Seen = {
  start: string;
  client: Client | null;
  /** `given`: the words of the payload. `template`: the same with places for the time. */
  reply: (Written & { given: string; template: string; seen: ReplySeen }) | null;
};
/**
 * Taken from the parameter of needUnanswered, so that what is remembered here keeps fitting the
 * check made in `reach`.
 */
type ReplySeen = Parameters<typeof needUnanswered>[2]['seen'];

const clientOnCard = async (member: Member, clientId: string): Promise<Client> =>
  (await clientForCard(member, clientId, { insists: true })).client;

export const booking = sibboAction('crm.appointment', {
  can: 'ticket.work',
  // When a card is edited, its client comes from what was seen before, even if that was nobody.
  // The clash is looked up each time, as the start or the length may have changed.
  find: async (member, { clientId, start, minutes }, earlier?: Seen): Promise<Found> => {
    needLink(member.organizationId);
    const [client, clash] = await Promise.all([
      earlier || clientId === null ? (earlier?.client ?? null) : clientOnCard(member, clientId),
      clashAt(member, start, minutes),
    ]);
    return { client, clash };
  },
  propose: (member, payload, { since, earlier, found }) => {
    const { title, start, minutes, video } = payload;
    const reply = replyFor(member, payload, { since, earlier });
    return {
      card: {
        title,
        start,
        minutes,
        video,
        client: found.client && { name: found.client.name },
        clash: found.clash,
        reply: reply?.card ?? null,
      },
      seen: { start, client: found.client, reply: reply?.seen ?? null },
    };
  },
  reach: (member, { id, payload, card, seen, since }) => {
    // Nothing is booked for a reply that cannot leave.
    if (card.reply && seen.reply) {
      needUnanswered(member, card.reply.ticket.id, { to: card.reply.to, seen: seen.reply.seen, since });
    }
    const { title, start, minutes, clientId, video } = payload;
    return bookAppointment(member, id, { title, start, minutes, clientId, video });
  },
  // With a reply, the appointment can be undone just as long as the reply can, and not at all if
  // the reply offers no Undo. An appointment alone gets the Undo of undoForADay.
  carryOut: (member, action, crmUrl: string) => {
    const reply = replyOf(action);
    const sent = reply && replying.carryOut(member, reply, undefined);
    return {
      result: { ...sent?.result, crmUrl },
      // With the reply gone, the customer counts on it.
      ...(sent
        ? sent.undo && { undo: { until: sent.undo.until, before: sent.undo.before as unknown } }
        : { undo: undoForADay(null) }),
    };
  },
  takeBack: (member, { id }) => cancelAppointmentSoon(member, id),
  // The CRM is waited for here when there is no reply. If it refuses or does not answer, the error
  // goes up and the appointment does not pass for undone.
  reachBack: async (member, action) => {
    // A reply leaves within seconds, so it is stopped before anybody asks the CRM.
    if (!action.card.reply) await cancelAppointment(member, action);
  },
  // The reply is stopped first. Should that throw, the cancellation below is not asked for, and
  // the customer keeps the appointment that they were told of. Without a reply there is nothing
  // left to do, since `reachBack` has cancelled it.
  undo: (member, action, before) => {
    const reply = replyOf(action);
    if (!reply) return {};
    const back = replying.undo?.(member, reply, before);
    cancelAppointmentSoon(member, action.id);
    return back ?? {};
  },
  // Concerns appointments with a reply: their Undo does not wait for the CRM, so what stayed there
  // has to be told afterwards.
  leftElsewhere: async (member, { id, card }) => {
    const why = card.reply ? await whyItStays(member, id) : null;
    return why === null ? [] : [{ id, number: null, reason: why }];
  },
  standing: ({ payload: { reply }, ...action }) =>
    reply ? (replying.standing?.({ ...action, payload: answerOn(reply.ticketId, reply.body) }) ?? {}) : {},
});

/** The customer does not hear of it any more, but the person still has it in their calendar. */
async function whyItStays(member: Member, id: string): Promise<string | null> {
  // Null means that nothing stays: it was cancelled, or the CRM answers 404. Any other refusal
  // becomes a sentence for the person, and errors that are no refusals go up.
  try {
    await cancelAppointment(member, { id });
    return null;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    if (error.status === 404) return null;
    return isUnreachable(error)
      ? 'Halvo CRM does not answer just now. It is asked to cancel the appointment once it does: look there later.'
      : `The appointment is still in Halvo CRM. Cancel it there. ${error.message}`;
  }
}

const answerOn = (ticketId: string, body: string): ActionPayload<'ticket.reply'> => ({
  ticketId,
  body,
  then: 'waiting',
});

/** Its reply, as a card of its own would have it. */
function replyOf({
  id,
  card,
  seen,
  since,
}: {
  id: string;
  card: ActionCards['crm.appointment'];
  seen: Seen;
  since: string;
}) {
  // The text below is the card's, in which the time is filled in; the payload may still have a
  // place such as `{time:en}` in it.
  if (!card.reply || !seen.reply) return null;
  const { ticket, toName, to, body } = card.reply;
  return {
    id,
    payload: answerOn(ticket.id, body),
    card: { ticket, toName, to, body, then: 'waiting' as const, isDraft: false },
    seen: seen.reply.seen,
    since,
  };
}

function replyFor(
  member: Member,
  { reply, start, video }: Payload,
  { since, earlier }: { since: string; earlier: Seen | undefined },
) {
  if (!reply) return null;
  const before = earlier?.reply;
  // Three cases. Words unchanged since last time keep their template; words that the person edited
  // get their places back by withPlaces; a first proposal is its own template.
  const template =
    before?.given === reply.body ? before.template : before ? withPlaces(reply.body, before) : reply.body;
  // A reply such as "We come on Monday at ten." has no place to fill. Moving the appointment would
  // leave the customer with the old time, so the move is refused.
  if (earlier && earlier.start !== start && !hasPlace(template)) {
    const message = 'The reply names its time in words of its own. Ask Sibbo for the other time.';
    throw new Refusal(409, 'time_in_words', message);
  }
  const written = withTime(template, { start, video, timeZone: timezoneOf(member.organizationId) });
  const { card, seen } = replying.propose(member, answerOn(reply.ticketId, written.text), {
    since,
    earlier: before?.seen,
    found: undefined,
  });
  const { ticket, toName, to } = card;
  // The next edit starts from these: `given` shows whether the words changed, and `template` where
  // the time goes.
  return {
    card: { ticket, toName, to, body: written.text },
    seen: { ...written, given: reply.body, template, seen: seen as ReplySeen },
  };
}
