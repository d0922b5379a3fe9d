/** What all that is asked of the stand-in has in common. */
import type { z } from 'zod';
import { Refusal } from '#server/core/refusal.ts';
import type { CrmRefusal } from '#shared/rules/crm-exchange.ts';
import { applyRule } from '#shared/rules/form.ts';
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
