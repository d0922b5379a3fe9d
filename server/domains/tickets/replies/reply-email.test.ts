import { expect, test } from 'vitest';
import { replySubject } from './reply-email.ts';

test.each<[subject: string, number: number | undefined, sent: string]>([
  ['No hot water', 1042, 'Re: [#1042] No hot water'],
  ['RE: Re: [#1042] No hot water', 1042, 'Re: [#1042] No hot water'],
  ['AW: SV: [#1042] No hot water', 1042, 'Re: [#1042] No hot water'],
  ['Re: Regards', undefined, 'Re: Regards'],
  ['Re[2]: 回复：Tap', undefined, 'Re: Tap'],
  ['Ref: order 12', undefined, 'Re: Ref: order 12'],
])('%s is answered under its subject, which has the number once', (subject, number, sent) => {
  expect(replySubject(subject, number)).toBe(sent);
});
