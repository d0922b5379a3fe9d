/** What Sibbo says of clients without an AI engine: the buttons of its cards ask for it. */
import { folded } from '#server/core/word-parts.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupData, LookupTool } from '#shared/rules/sibbo-lookups.ts';
import { moneyWith } from '#shared/texts/money.ts';
import type { LookupRefusal } from '#shared/vocabulary/sibbo.ts';
import { letterLanguage, sentence } from './letter-samples.ts';
import { answer, found, lookInto, refusalOf, unsure } from './plain-answers.ts';

/**
 * No i flag in these patterns: they are tested on `said`, which `chat` has put in small letters,
 * with straight apostrophes.
 */
const OWING =
  /\bowes?\b.*\b(?:us|money)\b|\bowed\b|\boverdue (?:invoices?|bills?|money|payments?)\b|^(?:what|who)(?:'s| is) overdue$|\bunpaid\b|\blate with\b.*\b(?:pay|money|invoices?)|\b(?:not|hasn't|haven't) paid\b|\bwho (?:is|are) late\b/;
/** "Has Helen paid?", "Remind Helen about her invoice" */
const PAYER =
  /^(?:has|did) (?<payer>.+?) (?:already )?(?:paid|pay)\b|^(?:remind|chase) (?!me\b)(?<reminded>.+?) (?:about|of|to pay|for)\b.*(?:invoices?|bills?|money|payments?|pay)\b|^does (?<debtor>.+?) owe us\b/;
const CLIENT =
  /^(?:tell me about|who is|who's|what (?:do|does) (?:we|you|halvo crm) know (?:about|of)|show(?: me)? (?:the )?client) (.+)$/;

const TASKS = /^(?:what are |show(?: me)? |list |do i have )?(?:my|crm|our|any)(?: open| crm)? tasks\b/;

/** `said`: in small letters. Nothing where it is about something else. */
export function aboutClients(input: AgentEngineInput, said: string): object | undefined {
  // At most one of the three groups is filled, by the branch that matched. "has helen paid" gives
  // `payer` "helen"; "who owes us money" gives none, and `owing` then speaks of everybody.
  const { payer, reminded, debtor } = PAYER.exec(said)?.groups ?? {};
  const whose = payer ?? reminded ?? debtor;
  if (whose !== undefined || OWING.test(said)) return owing(input, whose ?? null);
  const [, name] = CLIENT.exec(said) ?? [];
  if (name) return client(input, name);
  return TASKS.test(said) ? tasks(input) : undefined;
}

/** The button of a card has named the client by their id. */
export function aboutPressedClient(input: AgentEngineInput): object | undefined {
  const [first] = input.rounds[0]?.lookups ?? [];
  // A typed name is looked up with `clientId` null, so later rounds of such a question are not
  // taken for a pressed button. The name can stay empty, as the lookup has been made already.
  return first?.tool === 'crm.client' && first.args.clientId !== null ? client(input, '') : undefined;
}

const WHY_NOT: { readonly [Refusal in LookupRefusal]?: string } = {
  not_connected:
    'Halvo CRM is not connected here. An Owner or Administrator can connect it in Settings, Connected apps.',
  not_member: 'You are not in Halvo CRM for this vavado yet.',
  not_allowed: 'Your role in Halvo CRM does not show that.',
};

/**
 * A refusal without words of its own in WHY_NOT gets the general sentence.
 */
const whyNot = (input: AgentEngineInput, tool: LookupTool): object =>
  unsure(
    WHY_NOT[refusalOf(input, tool) ?? 'unavailable'] ??
      'Halvo CRM does not answer just now. Try again in a minute.',
  );

function client(input: AgentEngineInput, name: string): object | undefined {
  const known = found(input, 'crm.client');
  // Undefined means not looked up yet; another falsy value means refused. `tasks` and `owing` tell
  // these cases apart in the same order.
  if (known === undefined) {
    // Something else may be meant: a ticket has the words, perhaps.
    if (!input.abilities.crm) return undefined;
    return lookInto({ tool: 'crm.client', args: { clientId: null, words: name.slice(0, 120) } });
  }
  if (!known) return whyNot(input, 'crm.client');
  const { client: one, matches } = known.data;
  // Nobody of that name: the rules after this one get their turn, and at the end `unknown` may
  // search for the words.
  if (!one && matches.length === 0) return undefined;
  return answer(one ? `This is what Halvo CRM knows of ${one.name}.` : '', { cards: [known.id] });
}

function tasks(input: AgentEngineInput): object {
  const open = found(input, 'crm.tasks');
  if (open === undefined)
    return lookInto({ tool: 'crm.tasks', args: { scope: 'mine_open', clientId: null } });
  if (!open) return whyNot(input, 'crm.tasks');
  const n = open.data.tasks.length;
  if (n === 0) return answer('No task is open for you in Halvo CRM.');
  const text = n === 1 ? '1 task is open for you in Halvo CRM.' : `${n} tasks are open for you in Halvo CRM.`;
  return answer(text, { cards: [open.id] });
}

const MOST_REMINDERS = 3;

/** Those who are late longest can be reminded at one press each. `whose`: the client whom somebody asks about. */
function owing(input: AgentEngineInput, whose: string | null): object {
  const money = found(input, 'crm.money');
  if (money === undefined) return lookInto({ tool: 'crm.money', args: { clientId: null } });
  if (!money) return whyNot(input, 'crm.money');
  const { currency, invoices } = money.data;
  // `Map.groupBy` keeps the order in which the invoices came, and nothing is sorted here. So who
  // gets one of the three reminders, and which invoice counts as a client's oldest, both rest on
  // `crm.money` giving the oldest first. Grouping by id keeps two clients of the same name apart.
  const clients = [...Map.groupBy(invoices, ({ client: { id } }) => id).values()];
  const meant = whose === null ? clients : clients.filter(([one]) => isCalled(one?.client.name ?? '', whose));
  // If no invoice is owed at all, the name is not called unknown; the usual sentence covers it.
  // Where the name is not among those who owe, the card still shows the others, but no reminder is
  // proposed.
  const isUnknown = whose !== null && invoices.length > 0 && meant.length === 0;
  const text = isUnknown
    ? 'Under that name nobody is late. These clients are.'
    : lateText(money.data.overdueCount);
  return answer(text, {
    cards: [money.id],
    proposals: meant.slice(0, MOST_REMINDERS).map((theirs) => reminderOf(theirs, currency, input.language)),
  });
}

/**
 * The whole name has to agree, not a part of it; "the lakeside" counts as "Lakeside".
 */
const isCalled = (name: string, said: string): boolean => folded(name) === folded(said.replace(/^the /, ''));

/** How much it is, the card says. */
export function lateText(n: number): string {
  if (n === 0) return 'Nobody is late with paying.';
  return n === 1 ? '1 client is late with paying.' : `${n} clients are late with paying.`;
}

type Invoice = LookupData<'crm.money'>['invoices'][number];

/** One e-mail for each client, with their oldest invoice. */
function reminderOf(invoices: readonly Invoice[], currency: string, asked: string | undefined): object {
  const [oldest, ...others] = invoices;
  // `Map.groupBy` makes no empty groups, so this return is there for the types.
  if (!oldest) return {};
  const language = letterLanguage(asked);
  const { id, number, client, dueOn } = oldest;
  const money = new Intl.NumberFormat(language, { style: 'currency', currency });
  // A due date without an hour is read as midnight in UTC; shown in a zone further west, it would
  // be the day before.
  const date = new Intl.DateTimeFormat(language, { month: 'long', day: 'numeric', timeZone: 'UTC' });
  const owed = (one: Invoice) => ({ number: one.number, amount: moneyWith(money, one.owingMinor) });
  // Three invoices make four paragraphs: the oldest with its day, the two others, and the closing
  // one.
  const said = [
    sentence(language, 'owed', { ...owed(oldest), day: date.format(new Date(dueOn)) }),
    ...others.map((one) => sentence(language, 'owedToo', owed(one))),
    sentence(language, 'paid'),
  ].join('\n\n');
  const to = { kind: 'crm_client', clientId: client.id };
  const subject = sentence(language, 'invoice', { number });
  // The blank line after the greeting matters: `writtenAnew` in answer.ts splits there, and keeps
  // the greeting when it shortens the letter.
  const body = `${sentence(language, 'helloTo', { name: client.name })}\n\n${said}`;
  // The letter may list several invoices, but the proposal carries the id of the oldest.
  return { kind: 'email.new', payload: { to, subject, body, invoiceId: id } };
}
