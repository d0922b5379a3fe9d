/*
 * Checks the answer to a sign-in approval: approving takes a whole number from 10 to 99, while
 * denying passes without one.
 */
import { z } from 'zod';
import { inEnglish } from '../words.ts';

export const signInApprovalAnswer = z
  .object({ answer: z.enum(['approve', 'deny']), number: z.int().min(10).max(99).optional() })
  .refine(({ answer, number }) => answer === 'deny' || number !== undefined, {
    path: ['number'],
    message: inEnglish('Tap the number shown on the sign-in screen.'),
  });
export type SignInAnswer = z.output<typeof signInApprovalAnswer>;
