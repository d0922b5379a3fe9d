/** What the server and the account service of the Halvo apps tell each other about a person's session. */
import { z } from 'zod';
import { id, text, utcTime } from './form.ts';

const session = {
  app: z.enum(['halvo_varno', 'halvo_crm', 'halvo_account', 'halvo_sign', 'halvo_marketing']),
  level: z.literal([1, 2, 3]),
  sessionId: id,
  confirmedAt: utcTime,
};

export const sessionConfirmationRule = z.object({
  v: z.literal(1),
  ...session,
  /** The party that the session was confirmed for. */
  azp: z.string().regex(/^[a-z0-9-]{3,40}$/),
});

export const sessionHandOverRule = z.object({
  token: text(20, 4000),
  /** The person in the account service. */
  userSub: id,
  ...session,
  expiresAt: utcTime,
});
