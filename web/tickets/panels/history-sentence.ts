/** What happened to a ticket, each in one plain sentence. */
import type { AssignReason, TicketEvent } from '#shared/records/ticket-events.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { PRIORITY_LABELS, STATUS_LABELS } from '#shared/vocabulary/tickets.ts';
import { inEnglish, type Word, wordKey } from '#shared/words.ts';
import { dueTime } from '#web/foundation/format.ts';
import { translate, withinSentence } from '#web/foundation/words.ts';

/** Why Halvo Qimo gave a ticket to someone. */
const ASSIGN_REASONS: Record<AssignReason, Word> = {
  named: wordKey('the customer asked for them'),
  their_work: wordKey('it is what they handle'),
  handled_before: wordKey('they had tickets like it lately'),
  owner: wordKey('it could not tell who, so an Owner or Administrator has it'),
};

/** Newer servers may know more of what stands in a table. */
const wordsFor = (table: Readonly<Record<string, Word>>, key = ''): Word | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

/**
 * A key without a label is shown as it came, so a status such as "parked" would read "parked"
 * rather than leave a gap.
 */
function labelOf(labels: Readonly<Record<string, Word>>, key: string): string {
  const label = wordsFor(labels, key);
  return label ? translate(label) : key;
}

/**
 * Picks the one event type of a given kind, so each helper below gets the detail that belongs to
 * it.
 */
type Of<Kind> = Extract<TicketEvent, { kind: Kind }>;

/**
 * Works out the doer once, then gives each kind its sentence, through a helper where there are
 * several wordings. The sentences about filing and drafts do not use this doer.
 */
export function historySentence(event: TicketEvent): string {
  const who = doerOf(event);
  switch (event.kind) {
    case 'created':
      return createdText(event, who);
    case 'rule':
      // The rule on the event itself wins; the name in the detail serves when the event has none.
      return translate('Sorted by the rule “{rule}”', { rule: event.rule ?? event.detail.rule ?? '' });
    case 'status':
      return statusText(event, who);
    case 'assigned':
      return assignedText(event, who);
    case 'category': {
      const { from, to } = event.detail;
      // The new category decides. A move from Tax to Payroll reads as filed under Payroll, and the
      // old one is named just when there is no new one.
      if (to) return translate('{who} filed it under {to}', { who, to });
      return translate('{who} took it out of {from}', { who, from: from ?? translate('its category') });
    }
    case 'client':
      return clientText(event, who);
    case 'reopened':
      // A missing cause and an unknown one both find nothing in the table and read as "The
      // customer wrote again".
      return translate(wordsFor(REOPENED, event.detail.how) ?? wordKey('The customer wrote again'));
    case 'deleted':
      return translate('{who} deleted it', { who });
    case 'restored':
      return translate('{who} restored it', { who });
    case 'recalled':
      return event.detail.withdrawn === 'link'
        ? translate('{who} recalled an email and withdrew its link', { who })
        : translate('{who} recalled an email', { who });
    case 'priority':
      return translate('{who} set the priority to {priority}', {
        who,
        priority: labelOf(PRIORITY_LABELS, event.detail.to),
      });
    case 'snooze':
      return snoozeText(event, who);
    case 'filed':
      return filedText(event);
    case 'acknowledged':
      return event.detail.how === 'out_of_hours'
        ? translate('Halvo Varno sent the out-of-hours “we got your email” reply')
        : translate('Halvo Varno sent the “we got your email” reply');
    case 'draft':
      return draftText(event);
    default:
      // A kind from a newer server ends here and is shown by its bare name, so the entry does not
      // come out blank. The cast is there because the cases above have already narrowed the
      // event's type.
      return (event as { kind: string }).kind;
  }
}

/** A rule stands where a person would. */
function doerOf({ actor, rule }: TicketEvent): string {
  // A person wins over a rule when the event has both. With neither, the app itself is named as
  // the doer.
  if (actor) return actor.name;
  return rule ? translate('Rule “{rule}”', { rule }) : inEnglish('Halvo Varno');
}

/**
 * The Record type asks for a sentence for each known origin. A sentence may use who, to and
 * product, which createdText passes to all of them.
 */
const CREATED: Record<Of<'created'>['detail']['from'], Word> = {
  email: wordKey('Ticket opened'),
  new_email: wordKey('{who} emailed {to}'),
  chat: wordKey('{who} made it from a team chat message'),
  live_chat: wordKey('Started from the chat on your website'),
  inbox: wordKey('{who} created it'),
  report: wordKey('Reported from the app'),
  product: wordKey('Sent from the {product} app'),
  crm_answer: wordKey('Opened from the client’s answer to a Halvo CRM estimate'),
};

function createdText({ detail: { from, to, product } }: Of<'created'>, who: string): string {
  // Goes through the table's own entries and takes the name from the matching pair, so "quillmoor"
  // becomes "Quillmoor" and an unknown product finds nothing.
  const name = Object.entries(reportProducts).find(([key]) => key === product)?.[1];
  return translate(wordsFor(CREATED, from) ?? CREATED.email, {
    who,
    to: to ?? translate('the customer'),
    product: name ?? '',
  });
}

function statusText({ detail: { to, on, onName, how } }: Of<'status'>, who: string): string {
  // Comes first because nobody changed the status by hand here: the answer from another app did,
  // so neither the doer nor the status is named.
  if (how === 'outside') {
    return translate('Answered from the mailbox’s own email app, so it waits on the customer');
  }
  if (to === 'waiting' && on) {
    // For a member the name is used if known, else "someone on the team". Any other value goes
    // into the sentence as the role itself: "client" gives "Waiting on the client".
    const awaited =
      on === 'member' ? (onName ?? translate('someone on the team')) : translate('the {role}', { role: on });
    return translate('{who} changed it to Waiting on {on}', { who, on: awaited });
  }
  // Also takes a waiting status that does not say on whom.
  return translate('{who} changed it to {status}', { who, status: labelOf(STATUS_LABELS, to) });
}

const ASSIGNED: Record<NonNullable<Of<'assigned'>['detail']['how']>, Word> = {
  halvo_qimo: wordKey('Halvo Qimo gave it to {to}: {why}'),
  shared: wordKey('Shared out to {to}'),
  mailbox: wordKey('Given to {to}, the way the mailbox is set up'),
  replied: wordKey('{to} took it by replying'),
};

function assignedText({ detail: { from, to, how, why } }: Of<'assigned'>, who: string): string {
  // No new holder means the ticket was taken off somebody, whatever the other details say.
  if (!to) return translate('{who} took it off {from}', { who, from: from ?? translate('someone') });
  // The reason is worked out each time, though just one sentence in ASSIGNED has a place for it.
  // An unknown reason such as "x" reads "it fits them best". An unknown or missing way of
  // assigning falls back to "{who} gave it to {to}".
  const reason = translate(wordsFor(ASSIGN_REASONS, why) ?? wordKey('it fits them best'));
  return translate(wordsFor(ASSIGNED, how) ?? wordKey('{who} gave it to {to}'), { who, to, why: reason });
}

function clientText({ detail: { from, to, how } }: Of<'client'>, who: string): string {
  if (!to) return translate('{who} unlinked {from}', { who, from: from ?? translate('the client') });
  // A match by address names no doer, as nobody linked it by hand.
  if (how === 'matched') return translate('Linked to {to} (their address is in Halvo CRM)', { to });
  return how === 'created'
    ? translate('{who} added {to} to Halvo CRM', { who, to })
    : translate('{who} linked it to {to}', { who, to });
}

/**
 * Read by historySentence above, which works because that function is called after the whole
 * module has loaded.
 */
const REOPENED: Record<NonNullable<Of<'reopened'>['detail']['how']>, Word> = {
  product: wordKey('The customer wrote again from the app'),
  live_chat: wordKey('The visitor wrote again in live chat'),
  bounced: wordKey('The reply could not be delivered, so it needs a reply again'),
};

/**
 * Any action but "snoozed" is told as the end of a snooze. Then the cause decides: the customer
 * wrote, the time came, or, with no such cause, the doer took it out.
 */
function snoozeText({ detail }: Of<'snooze'>, who: string): string {
  if (detail.action === 'snoozed') {
    const when = detail.until ? dueTime(detail.until) : translate('later');
    return translate('{who} snoozed it until {when}', { who, when });
  }
  if (detail.how === 'customer') return translate('Back from snooze: the customer wrote');
  return detail.how === 'time'
    ? translate('Back from snooze')
    : translate('{who} took it out of snooze', { who });
}

function filedText({ detail: { category, priority } }: Of<'filed'>): string {
  const known = priority && labelOf(PRIORITY_LABELS, priority);
  // A known label is fitted to the middle of a sentence, so "High" becomes "high". A priority
  // without a label is shown as it came. Without a priority the word stays empty, and the
  // sentences below leave that part out.
  const word = known && Object.hasOwn(PRIORITY_LABELS, priority) ? withinSentence(known) : known;
  if (!category) {
    return word
      ? translate('Filed by Halvo Qimo {priority} priority', { priority: word })
      : translate('Filed by Halvo Qimo');
  }
  return word
    ? translate('Filed by Halvo Qimo under {category}, {priority} priority', { category, priority: word })
    : translate('Filed by Halvo Qimo under {category}', { category });
}

function draftText({ actor, detail: { action, how, by: made } }: Of<'draft'>): string {
  // Names the doer by its own rule, not by doerOf: a rule on the event is ignored, so a draft
  // dropped under rule "X" reads "Halvo Varno dropped the draft". Without an actor, an automatic
  // action is put down to Halvo Qimo.
  const by = actor?.name ?? (how === 'automatic' ? inEnglish('Halvo Qimo') : inEnglish('Halvo Varno'));
  const isQimo = made === 'ketto_ai';
  if (action === 'drafted') {
    return how === 'automatic'
      ? translate('Halvo Qimo drafted a reply')
      : translate('{by} asked Halvo Qimo for a reply draft', { by });
  }
  if (action === 'written') return translate('{by} started a reply draft', { by });
  if (action === 'sent') {
    return isQimo
      ? translate('{by} sent the Halvo Qimo draft', { by })
      : translate('{by} sent the draft', { by });
  }
  // Reached by every action not handled above, so a new one needs its own check before this line
  // or it reads as dropped.
  return isQimo
    ? translate('{by} dropped the Halvo Qimo draft', { by })
    : translate('{by} dropped the draft', { by });
}
