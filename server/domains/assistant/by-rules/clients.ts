/** What Sibbo says of clients without an AI engine: the buttons of its cards ask for it. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupData, LookupTool } from '#shared/rules/sibbo-lookups.ts';
import { moneyWith } from '#shared/texts/money.ts';
import type { LookupRefusal } from '#shared/vocabulary/sibbo.ts';
import { answer, found, lookInto, refusalOf } from './plain-answers.ts';

/** `said`: in small letters. Nothing where it is about something else. */
export function clientsByRules(input: AgentEngineInput, said: string): object | undefined {
  // Money comes before names, so "tell me about overdue invoices" is not taken for a client called
  // "overdue invoices".
  if (/\bowes? us\b|\bowed?\b.*\bmoney\b|\bmoney owed\b|\boverdue\b/.test(said)) return owing(input);
  // The button of a card has named the client by their id.
  const [, name] = /^(?:tell me about|who is) (.+?)[.?!]*$/.exec(said) ?? [];
  // A client lookup already made is enough without a name, even a refused one, which `client` then
  // explains. In the words, closing marks are not part of the name: "who is ann lee?" gives "ann
  // lee".
  if (name || found(input, 'crm.client') !== undefined) return client(input, name ?? '');
  return /\b(?:my|crm) tasks\b/.test(said) ? tasks(input) : undefined;
}

const WHY_NOT: { readonly [Refusal in LookupRefusal]?: string } = {
  not_connected:
    'Halvo CRM is not connected here. An Owner or Administrator can connect it in Settings, Connected apps.',
  not_member: 'You are not in Halvo CRM for this vavado yet.',
  not_allowed: 'Your role in Halvo CRM does not show that.',
};

/**
 * A refusal without its own sentence in `WHY_NOT`, or none recorded at all, gets the general one
 * about trying again.
 */
const whyNot = (input: AgentEngineInput, tool: LookupTool): object =>
  answer(
    WHY_NOT[refusalOf(input, tool) ?? 'unavailable'] ??
      'Halvo CRM does not answer just now. Try again in a minute.',
    { mood: 'unsure' },
  );

function client(input: AgentEngineInput, name: string): object | undefined {
  const known = found(input, 'crm.client');
  if (known === undefined) {
    // Something else may be meant: a ticket has the words, perhaps.
    if (!input.abilities.crm) return undefined;
    return lookInto({ tool: 'crm.client', args: { clientId: null, words: name.slice(0, 120) } });
  }
  if (!known) return whyNot(input, 'crm.client');
  const { client: one, matches } = known.data;
  // Undefined lets `answerByRules` go on to its other readers, and in the end to a ticket search
  // for the same words.
  if (!one && matches.length === 0) return undefined;
  // Several matches without one clear client give a card and no text.
  return answer(one ? `This is what Halvo CRM knows of ${one.name}.` : '', { cards: [known.id] });
}

function tasks(input: AgentEngineInput): object {
  const open = found(input, 'crm.tasks');
  if (open === undefined)
    return lookInto({ tool: 'crm.tasks', args: { scope: 'mine_open', clientId: null } });
  if (!open) return whyNot(input, 'crm.tasks');
  const n = open.data.tasks.length;
  return answer(n === 0 ? 'You have no open task.' : n === 1 ? '1 task is open.' : `${n} tasks are open.`, {
    cards: n === 0 ? [] : [open.id],
  });
}

const MOST_REMINDERS = 3;

/** Those who are late longest can be reminded at one press each. */
function owing(input: AgentEngineInput): object {
  const money = found(input, 'crm.money');
  if (money === undefined) return lookInto({ tool: 'crm.money', args: { clientId: null } });
  if (!money) return whyNot(input, 'crm.money');
  const { currency, overdueCount: n, overdueMinor, invoices } = money.data;
  const sum = amountText(overdueMinor, currency);
  const late = n === 1 ? `1 client is late, with ${sum}.` : `${n} clients are late, with ${sum} in all.`;
  // Groups keep the order in which their clients first appear, and nothing is sorted here, so the
  // invoices have to arrive with the longest overdue first. Invoices of A, B, A, C, D make
  // reminders for A (with two invoices), B and C; D gets none.
  return answer(n === 0 ? 'Nobody is late.' : late, {
    cards: [money.id],
    proposals: [...Map.groupBy(invoices, ({ client: { id } }) => id).values()]
      .slice(0, MOST_REMINDERS)
      .map((theirs) => reminderOf(theirs, currency)),
  });
}

const amountText = (minor: number, currency: string): string =>
  moneyWith(new Intl.NumberFormat('en', { style: 'currency', currency }), minor);

/**
 * Taken from the lookup's own data, so a change of its shape shows up here as a type error.
 */
type Invoice = LookupData<'crm.money'>['invoices'][number];

/** One e-mail for each client, with their oldest invoice. */
function reminderOf([oldest, ...others]: readonly Invoice[], currency: string): object {
  // `Map.groupBy` makes no empty groups, so this only satisfies the type of the first element.
  if (!oldest) return {};
  const { id, number, client, owingMinor, dueOn } = oldest;
  // A plain date is read as midnight UTC; printed in a time zone behind UTC it would show the day
  // before.
  const month = new Intl.DateTimeFormat('en', { month: 'long', day: 'numeric', timeZone: 'UTC' });
  // Blank lines part the paragraphs, with the greeting alone in the first. `writtenAnew` splits a
  // body in the same way and so keeps the greeting when it shortens this e-mail.
  const body = [
    `Hello ${client.name},`,
    `${amountText(owingMinor, currency)} of our invoice ${number} is still open. It was due on ${month.format(new Date(dueOn))}. Could you look into it?`,
    ...others.map(
      (one) => `${amountText(one.owingMinor, currency)} of invoice ${one.number} is open as well.`,
    ),
    'If you have paid it meanwhile, there is nothing more to do.',
  ].join('\n\n');
  const to = { kind: 'crm_client', clientId: client.id };
  // The subject and `invoiceId` name only the oldest invoice, even where the body lists more of
  // them.
  return { kind: 'email.new', payload: { to, subject: `Invoice ${number}`, body, invoiceId: id } };
}
