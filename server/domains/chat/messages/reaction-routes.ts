/*
 * Adds and takes back reactions, and tells which ones a team usually uses. Both changes go through
 * `reactable` first, then touch one row of `chatReactions`, send news only if that row really
 * changed, and answer with the whole message as the person now sees it. The plain form of an emoji
 * identifies a reaction, so both sides must reduce it in the same way.
 */
import { now } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import type { UsualReactions } from '#shared/records/chat.ts';
import { reactionRule } from '#shared/rules/chat.ts';
import { plainEmoji, REACTION_EMOJI, type Reaction } from '#shared/vocabulary/chat.ts';
import { placeFor } from '../conversations/conversations.ts';
import { readableMessage } from '../public/access.ts';
import { tellOfChange } from '../public/news.ts';
import { messageFor } from './messages.ts';
import { usualReactions } from './reactions.ts';

/**
 * Stands before adding and taking back alike, so in an archived channel existing reactions stay as
 * they are. A message that the person cannot read is a matter for `readableMessage`, before either
 * check here.
 */
const reactable: Finder<ReturnType<typeof readableMessage>> = (id, member) => {
  const message = readableMessage(id, member);
  if (message.deletedAt) throw notFound('This message is not here any more.');
  if (placeFor(member, message.conversationId).archived) throw forbidden('This channel is archived.');
  return message;
};

/** Some reactions have names; all others go by their emoji. */
const emojiOf = (reaction: string): string => REACTION_EMOJI[reaction as Reaction] ?? reaction;

export const reactionRoutes = [
  route(
    'POST',
    '/chat/messages/:message/reactions',
    { can: 'chat.use', guests: true, key: 'write', sees: { message: reactable }, body: reactionRule },
    ({ member, message, body }) =>
      write(() => {
        const { membershipId, organizationId } = member;
        const emoji = 'reaction' in body ? emojiOf(body.reaction) : body.emoji;
        // `emoji` holds the plain form, by which repetitions are recognised, and `written` the
        // form that was sent, for showing. A second heart from the same person meets the first,
        // inserts nothing and tells nobody.
        const isNew = run(
          sql`insert into chatReactions (messageId, emoji, written, membershipId, organizationId, at)
              values (${message.id}, ${plainEmoji(emoji)}, ${emoji}, ${membershipId}, ${organizationId}, ${now()})
              on conflict do nothing`,
        );
        if (isNew) tellOfChange(message);
        return messageFor(member, message.id);
      }),
  ),
  route(
    'DELETE',
    '/chat/messages/:message/reactions/:reaction',
    { can: 'chat.use', guests: true, key: 'write', sees: { message: reactable, reaction: String } },
    ({ member, message, reaction }) =>
      write(() => {
        // The path may hold a name or an emoji in any spelling: 'heart' and a bare heart sign both
        // end at the same plain form. Only the person's own row goes; taking back what is not
        // there changes nothing and still answers with the message.
        const isGone = run(
          sql`delete from chatReactions where messageId = ${message.id} and emoji = ${plainEmoji(emojiOf(reaction))}
              and membershipId = ${member.membershipId}`,
        );
        if (isGone) tellOfChange(message);
        return messageFor(member, message.id);
      }),
  ),
  route('GET', '/chat/reactions/usual', {}, ({ member }): UsualReactions => {
    return { reactions: usualReactions(member) };
  }),
];
