/** A channel can have an e-mail address of its own: what comes there appears in it. */
import { randomInt } from 'node:crypto';
import { sql, update, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { channelAddressRule } from '#shared/rules/conversations.ts';
import { conversationFor, conversationWith } from '../conversations/conversations.ts';
import { tellOfConversation } from '../public/news.ts';

/** Without those that are read for one another. */
const LETTERS = 'abcdefghjkmnpqrstuvwxyz23456789';

/** Whoever knows it can post, so nobody must guess it from the channel's name. */
function newAddress(name: string | null): string {
  const secret = Array.from({ length: 10 }, () => LETTERS[randomInt(LETTERS.length)]).join('');
  return `${name ?? 'channel'}-${secret}@${settings.channelMail.domain || 'channels.localhost'}`;
}

export const addressRoutes = [
  route(
    'PUT',
    '/chat/conversations/:conversation/email',
    {
      can: 'chat.use',
      sees: { conversation: conversationWith('changeEmail') },
      body: channelAddressRule,
    },
    ({ member, conversation: { id, name, emailAddress }, body: { address } }) =>
      write(() => {
        // Asked for a second time, since an answer was lost, it keeps the one that it got.
        const kept = address === 'on' ? emailAddress : null;
        const next = address === 'off' ? null : (kept ?? newAddress(name));
        update('conversations', { emailAddress: next }, sql`id = ${id}`);
        tellOfConversation(id);
        return conversationFor(member, id);
      }),
  ),
];
