import type { Headers } from 'mailparser';

/** Without its angle brackets. */
export const bareId = (messageId: string): string => messageId.trim().replace(/^<|>$/g, '');

/** Some providers name the e-mails anew that go out through them. */
const FORMER = ['x-microsoft-original-message-id', 'x-google-original-message-id'];

/** What an e-mail was called before. */
export const formerIdsIn = (headers: Headers): string[] =>
  FORMER.flatMap((name) => {
    const id = headers.get(name);
    return typeof id === 'string' ? bareId(id) : [];
  });
