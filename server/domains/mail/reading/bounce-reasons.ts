import type { BounceReason } from '#shared/records/messages.ts';

/** By the codes that mail servers share: `5.1.1`, the first digit telling whether it may help to try again. */
const CODES: readonly [RegExp, BounceReason][] = [
  [/^[45]\.2\.2$/, 'mailbox_full'],
  // 5.1.7 and 5.1.8 are about whoever wrote.
  [/^5\.1\.(?![078]$)/, 'no_such_address'],
  [/^5\.(2\.3|3\.4)$/, 'too_large'],
  [/^5\.6\./, 'content_rejected'],
];

/** Many say it in words alone, or with a code that may mean anything. */
const WORDS: readonly [RegExp, BounceReason][] = [
  [/quota|(mailbox|inbox|storage)( \S+){0,3} full|full mailbox/i, 'mailbox_full'],
  [
    /(?<!sender )(user|recipient|address|mailbox|account)( \S+){0,3} (unknown|not found|rejected|unavailable|disabled|inactive)|unknown (user|recipient|address|mailbox)|no such|no mailbox|not exist|n't exist|n't have an?\b|invalid (recipient|mailbox|address)|host (unknown|not found)/i,
    'no_such_address',
  ],
  [/too (large|big)|size limit|maximum.{0,20} size/i, 'too_large'],
];

/** Why an e-mail did not arrive, from what its mail server says. */
export function bounceReasonIn(words: string): BounceReason {
  const codes = words.match(/(?<![\d.])[245]\.\d{1,3}\.\d{1,3}(?![\d.]*\d)/g) ?? [];
  for (const code of codes) {
    const known = CODES.find(([pattern]) => pattern.test(code));
    if (known) return known[1];
  }
  if (codes.some((code) => code.startsWith('4')) || /^4\d\d\b/.test(words)) return 'temporary';
  // One that tells what it is about is surer than the words around it.
  const isVague = codes.every((code) => code.endsWith('.0'));
  return (isVague && WORDS.find(([pattern]) => pattern.test(words))?.[1]) || 'rejected';
}
