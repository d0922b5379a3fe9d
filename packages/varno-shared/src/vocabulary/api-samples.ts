/** Code that the reference shows as it is, in every language. `api`: the address before all paths. */
export const listSample = (api: string): string => `curl ${api}/chat/sidebar \\
  -H "Authorization: Bearer varno_…"`;

/**
 * Each doubled backslash comes out as one, which lets the shell read the lines as a single
 * command. CHANNEL_ID is for the reader to replace.
 */
export const postSample = (api: string): string => `curl ${api}/chat/conversations/CHANNEL_ID/messages \\
  -H "Authorization: Bearer varno_…" \\
  -H "Content-Type: application/json" \\
  -d '{"text": "The report is ready", "clientKey": "report-2027-01"}'`;

/**
 * Without a dollar sign, `{id}` and `{secret}` stay in the text as they are. The address carries
 * the secret, so no Authorization header is shown.
 */
export const hookSample = `curl https://…/api/hooks/{id}/{secret} \\
  -H "Content-Type: application/json" \\
  -d '{"text": "New enquiry from *Priya Shah*, priya@example.com"}'`;

export const eventSample = `{"id": "…", "event": "ticket.updated", "at": "2027-01-05T09:30:00.000Z", "organizationId": "…",
 "data": {"ticket": {…}, "change": {"kind": "status", "to": "done"}, "by": {"name": "Priya Shah", …}}}`;

/**
 * The signature covers `t`, a dot and the raw body, so a body parsed and written out again may not
 * match. Lengths are compared first because `timingSafeEqual` throws when they differ. A header of
 * another form leaves `v1` empty, which fails that comparison.
 */
export const signatureSample = `const { createHmac, timingSafeEqual } = require('node:crypto');

function isFromHalvoVarno(header, rawBody, signingSecret) {
  const [, t, v1 = ''] = /^t=(\\d+),v1=([0-9a-f]+)$/.exec(header) ?? [];
  const expected = createHmac('sha256', signingSecret).update(t + '.' + rawBody).digest('hex');
  const isSame = v1.length === expected.length && timingSafeEqual(Buffer.from(v1), Buffer.from(expected));
  return isSame && Math.abs(Date.now() / 1000 - t) <= 300;
}`;

export const commandSample = `{"type": "command", "command": "lead", "text": "bob", "user": {…}, "conversation": {…},
 "threadId": null, "organization": {…}, "responseUrl": "https://…"}`;
