/** "Write an invoice for David Okafor for 3 hours at 80", read without an AI engine. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { answer, capital, found, lookInto, unsure } from './plain-answers.ts';

/**
 * In the example below, `who` is “David Okafor”, `count` 3, `what` “hours” and `price` 80. `who`
 * is lazy, so it stops at the first amount with which the rest fits. `what` can hold no digit.
 */
const SALE =
  /^(?<verb>write|make|create|draft|send|prepare)(?: me)? an? (?<kind>invoice|quote) (?:for|to) (?<who>.+?)(?:,|:| for| over)? (?<count>\d{1,5}(?:\.\d{1,3})?) (?<what>\D+?) (?:at|@|for) [$€£¥]?(?<price>\d{1,7}(?:\.\d{1,3})?)(?: each)?$/i;
/**
 * Looks at the beginning only, so that half a request is still answered here, with an example.
 */
const WANTS = /^(?:write|make|create|draft|send|prepare)(?: me)? an? (?:invoice|quote)\b/i;
const EXAMPLE = 'Write an invoice for David Okafor for 3 hours at 80';
const LONGEST_NAME = 120;

export function invoices(input: AgentEngineInput): object | undefined {
  const { words, abilities, currency } = input;
  if (!WANTS.test(words)) return undefined;
  const sale = SALE.exec(words)?.groups;
  // Asked before the sentence is judged: whoever may not see money is not told to word it better.
  if (!abilities.money) {
    const why = abilities.crm
      ? 'Your role in Halvo CRM does not show money.'
      : 'Invoices stand in Halvo CRM, and you are not there.';
    return unsure(why);
  }
  if (!sale) {
    return unsure(`I need all of it in one sentence, like “${EXAMPLE}”.`);
  }
  const { verb = '', kind = '', who = '', count = '', what = '', price = '' } = sale;
  const known = found(input, 'crm.client');
  const money = found(input, 'crm.money');
  // Both look-ups go out in one round, so this check on the client covers the currency as well.
  if (known === undefined) {
    return lookInto(
      { tool: 'crm.client', args: { clientId: null, words: who.slice(0, LONGEST_NAME) } },
      // It tells in which currency.
      ...(currency ? [] : [{ tool: 'crm.money', args: { clientId: null } } as const]),
    );
  }
  const client = known?.data.client;
  if (!client) {
    // Candidates without a sure match mean that the name was too short or shared.
    const isUnsure = (known?.data.matches.length ?? 0) > 0;
    return unsure(
      isUnsure
        ? 'Several clients may be meant. Say the whole name.'
        : `Halvo CRM has no client called ${who}.`,
    );
  }
  // Prices are kept in the smallest unit: 80 becomes 8000 in USD, 80 in JPY and 80000 in KWD.
  // Rounding is needed, as 19.99 * 100 comes out just below 1999.
  const coins = 10 ** minorDigits(currency ?? money?.data.currency ?? 'USD');
  const line = {
    description: capital(what.trim()),
    quantity: Number(count),
    unitPriceMinor: Math.round(Number(price) * coins),
    taxed: true,
  };
  const sold = { clientId: client.id, lines: [line], notes: null };
  return answer('', {
    proposals: [
      /^quote$/i.test(kind)
        ? { kind: 'crm.quote', payload: { ...sold, validDays: null } }
        : {
            kind: 'crm.invoice',
            payload: { ...sold, dueDays: null, send: /^send$/i.test(verb), message: null },
          },
    ],
  });
}

/**
 * `Intl` throws a RangeError where the code is not three letters.
 */
const minorDigits = (currency: string): number =>
  new Intl.NumberFormat('en', { style: 'currency', currency }).resolvedOptions().maximumFractionDigits ?? 2;
