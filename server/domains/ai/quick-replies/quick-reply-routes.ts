/*
 * Connects the quick-reply addresses with the functions that suggest, count outcomes and keep
 * preferences. Most handlers pass on the member and the checked input and return what they get.
 * Saving a phrase is the exception: it is put together here from the person's usual reply and the
 * saved replies in the settings.
 */
import { now } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { route } from '#server/core/routes.ts';
import { saveReply } from '#server/domains/settings/public/saved-replies.ts';
import {
  quickReplyOfferRule,
  quickReplyOutcomeRule,
  quickReplyPrefsRule,
  quickReplyQuery,
  savePhraseRule,
} from '#shared/rules/quick-replies.ts';
import { SAVED_REPLY_LIMITS } from '#shared/vocabulary/saved-replies.ts';
import { quickReplyReport, shownSet, takeOutcome } from './outcomes.ts';
import { answerOffer, changePrefs, forgetReplies, prefsOf } from './prefs.ts';
import { repliesToCustomer, repliesToMessage } from './suggesting.ts';
import type { UsualReply } from './usual-replies.ts';

/**
 * Looks a reply up among the member's own, so that the id of somebody else's is answered like one
 * that does not exist.
 */
const ownUsualReply = recordOf<UsualReply>(
  sql`usualReplies`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
);

export const quickReplyRoutes = [
  route('GET', '/quick-replies', { query: quickReplyQuery }, ({ member, query }) =>
    query.place === 'chat'
      ? repliesToMessage(member, query.message)
      : repliesToCustomer(member, query.ticket),
  ),
  route('GET', '/quick-replies/report', { can: 'varno.manage' }, ({ member }) => quickReplyReport(member)),
  route('GET', '/quick-replies/prefs', {}, ({ member }) => prefsOf(member)),
  route('PUT', '/quick-replies/prefs', { can: 'everyone', body: quickReplyPrefsRule }, ({ member, body }) =>
    changePrefs(member, body),
  ),
  route('POST', '/quick-replies/offer', { can: 'everyone', body: quickReplyOfferRule }, ({ member, body }) =>
    answerOffer(member, body.answer),
  ),
  route('POST', '/quick-replies/forget', { can: 'everyone' }, ({ member }) => forgetReplies(member)),
  route('POST', '/quick-replies/save', { can: 'everyone', body: savePhraseRule }, ({ member, body }) =>
    write(() => {
      const { id, text } = ownUsualReply(body.phrase, member);
      const saved = body.answer === 'save';
      // Set whether they keep it or not, so that toSave does not propose this reply again.
      update('usualReplies', { saveAnsweredAt: now() }, sql`id = ${id}`);
      // The name is the beginning of the text. It is trimmed after the cut, which may fall right
      // behind a space, while the text itself is kept whole.
      if (saved) saveReply(member, { name: text.slice(0, SAVED_REPLY_LIMITS.name).trim(), text });
      return { saved };
    }),
  ),
  route(
    'POST',
    '/quick-replies/:set/outcome',
    { can: 'everyone', sees: { set: shownSet }, body: quickReplyOutcomeRule },
    ({ member, set, body }) => takeOutcome(member, set, body),
  ),
];
