/** What Sibbo says of clients without an AI engine: the buttons of its cards ask for it. */

import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import { moneyWith } from '#shared/texts/money.ts';
import { answer, found, lookInto } from './plain-answers.ts';

/** `said`: in small letters. Nothing where it is about something else. */
export function clientsByRules(input: AgentEngineInput, said: string): object | undefined {
  // Money has to be tried first: "who is overdue?" would otherwise be read below as a question
  // about a client named "overdue".
  if (/\bowes? us\b|\bowed?\b.*\bmoney\b|\bmoney owed\b|\boverdue\b/.test(said)) return owing(input);
  // The button of a card has named the client by their id.
  const [, name] = /^(?:tell me about|who is) (.+?)[.?!]*$/.exec(said) ?? [];
  // The name comes without its closing marks: "who is anna berg?" gives "anna berg". Where only a
  // look-up is there, the name is empty and the client comes from that look-up.
  if (name || found(input, 'crm.client') !== undefined) return client(input, name ?? '');
  return /\b(?:my|crm) tasks\b/.test(said) ? tasks(input) : undefined;
}

function client(input: AgentEngineInput, name: string): object | undefined {
  // Somebody else may be meant: a ticket has the words, perhaps.
  if (!input.abilities.crm) return undefined;
  // Undefined means that nothing has been looked up yet, so a look-up is returned in place of an
  // answer. Any other empty value means that the CRM was asked and gave nothing. tasks and owing
  // tell the two apart in the same way.
  const known = found(input, 'crm.client');
  if (known === undefined) {
    return lookInto({ tool: 'crm.client', args: { clientId: null, words: name.slice(0, 120) } });
  }
  if (!known) return answer('Halvo CRM does not answer just now. Try again in a minute.', { mood: 'unsure' });
  const { client: one, matches } = known.data;
  // Neither a client nor a similar one: the question is handed back as not understood, as when the
  // CRM is not open to the person.
  if (!one && matches.length === 0) return undefined;
  // With several matches and no single client the text stays empty, and the card alone answers.
  return answer(one ? `This is what Halvo CRM knows of ${one.name}.` : '', { cards: [known.id] });
}

function tasks(input: AgentEngineInput): object | undefined {
  if (!input.abilities.crm) return undefined;
  const open = found(input, 'crm.tasks');
  if (open === undefined)
    return lookInto({ tool: 'crm.tasks', args: { scope: 'mine_open', clientId: null } });
  if (!open) return answer('Halvo CRM does not answer just now. Try again in a minute.', { mood: 'unsure' });
  const n = open.data.tasks.length;
  // The card is left out where there is no task, as it would have nothing to show.
  return answer(n === 0 ? 'You have no open task.' : n === 1 ? '1 task is open.' : `${n} tasks are open.`, {
    cards: n === 0 ? [] : [open.id],
  });
}

const MOST_REMINDERS = 3;

/** Those who are late longest can be reminded at one press each. */
function owing(input: AgentEngineInput): object {
  // Unlike client and tasks, this always answers: whoever lacks the right is told so and no
  // look-up is made.
  if (!input.abilities.money) {
    return answer('Your role in Halvo CRM does not show amounts.', { mood: 'unsure' });
  }
  const money = found(input, 'crm.money');
  if (money === undefined) return lookInto({ tool: 'crm.money', args: { clientId: null } });
  if (!money) return answer('Halvo CRM does not answer just now. Try again in a minute.', { mood: 'unsure' });
  const { currency, overdueCount: n, overdueMinor, invoices } = money.data;
  const sum = amountText(overdueMinor, currency);
  const late = n === 1 ? `1 client is late, with ${sum}.` : `${n} clients are late, with ${sum} in all.`;
  // The look-up's own order decides who gets a reminder: with five invoices, the first three are
  // proposed and the other two are only counted in the text.
  return answer(n === 0 ? 'Nobody is late.' : late, {
    cards: [money.id],
    proposals: invoices.slice(0, MOST_REMINDERS).map((invoice) => reminderOf(invoice, currency)),
  });
}

const amountText = (minor: number, currency: string): string =>
  moneyWith(new Intl.NumberFormat('en', { style: 'currency', currency }), minor);

function reminderOf(
  {
    id,
    number,
    client: { id: clientId, name },
    owingMinor,
    dueOn,
  }: LookupData<'crm.money'>['invoices'][number],
  currency: string,
): object {
  // A date without an hour is read as midnight UTC. Formatted by a clock west of it, May 5 would
  // turn into May 4, so the zone is fixed.
  const due = new Intl.DateTimeFormat('en', { month: 'long', day: 'numeric', timeZone: 'UTC' }).format(
    new Date(dueOn),
  );
  const body = `Hello ${name},

${amountText(owingMinor, currency)} of our invoice ${number} is still open. It was due on ${due}. Could you look into it?

If you have paid it meanwhile, there is nothing more to do.`;
  const to = { kind: 'crm_client', clientId };
  return { kind: 'email.new', payload: { to, subject: `Invoice ${number}`, body, invoiceId: id } };
}
