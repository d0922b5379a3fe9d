import { appEmailsTo } from '#server/domains/mail/public/testing.ts';

/** What opens the invitations that somebody got by e-mail, the newest last. */
export const linksTo = async (email: string): Promise<string[]> =>
  (await appEmailsTo(email)).map(({ text }) => /#token=([\w-]+)/.exec(text)?.[1] ?? '');
