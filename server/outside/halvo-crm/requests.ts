/** What all that is asked of the stand-in has in common. */
import type { Context } from 'hono';
import type { z } from 'zod';
import { Refusal } from '#server/core/refusal.ts';
import type { CrmRefusal } from '#shared/rules/crm-exchange.ts';
import { crmForPersonQuery } from '#shared/rules/crm-work.ts';
import { applyRule } from '#shared/rules/form.ts';
import { roleAt } from '../halvo-apps/index.ts';
import { type Kept, type Kind, record } from './records.ts';

/** Whose key came with the request. */
export type Caller = { Variables: { company: string; keyId: string } };

/** `code`: where Halvo Varno tells people more than that it was refused. */
export const refuse = (status: number, message: string, code: CrmRefusal | 'refused' = 'refused'): Refusal =>
  new Refusal(status, code, message);

export function checked<Value>(rule: z.ZodType<Value>, given: unknown): Value {
  const result = applyRule(rule, given);
  if (result.ok) return result.value;
  throw refuse(422, result.failures.map(({ path, message }) => `${path}: ${message}`).join('; '));
}

export function needed<Of extends Kind>(kind: Of, id: string, company: string): Kept<Of> {
  const found = record(kind, id, company);
  if (!found) throw refuse(404, 'That is not in Halvo CRM any more.', 'gone');
  return found;
}

type Person = { userId: string; company: string; isAdmin: boolean };

/** For whom it is asked. Refuses those who do not work there. */
export function personOf(c: Context<Caller>): Person {
  const { byUserId } = checked(crmForPersonQuery, c.req.query());
  return needPerson(c.get('company'), byUserId);
}

export function needPerson(company: string, userId: string): Person {
  const role = roleAt('halvocrm', company, userId);
  if (role === null) throw refuse(403, 'You are not in Halvo CRM for this company yet.', 'not_member');
  return { userId, company, isAdmin: role !== 'staff' };
}

/** Staff work with clients, and see no amounts. */
export function needMoney(c: Context<Caller>): Person {
  const person = personOf(c);
  if (!person.isAdmin) throw refuse(403, 'Your role in Halvo CRM does not show amounts.', 'not_allowed');
  return person;
}
