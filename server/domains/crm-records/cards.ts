/** Records of the CRM that people put into messages. A page of the CRM shares one; whoever reads the message sees its card. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, insert, sql, write } from '#server/core/database.ts';
import type { MessageCard } from '#server/core/message-card.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { unseal } from '#server/core/secrets.ts';
import { askCrm, fetchFromCrm } from '#server/domains/crm/public/ask.ts';
import { needLink } from '#server/domains/crm/public/link.ts';
import { addFile, fileInfo, noteFiled } from '#server/domains/files/public/records.ts';
import { needStorage } from '#server/domains/files/public/storage.ts';
import type { CrmShare } from '#shared/records/crm.ts';
import { type CrmCard, shareTokenSchema } from '#shared/rules/crm.ts';
import { crmSharedRule } from '#shared/rules/crm-exchange.ts';
import { cardToken, type SealedCard } from './public/card-token.ts';

export const shareRoutes = [
  route(
    'POST',
    '/crm/shares/redeem',
    { can: 'chat.use', body: shareTokenSchema },
    async ({ member, body: { token } }): Promise<CrmShare> => {
      const { organizationId, membershipId, userId: byUserId } = member;
      const link = needLink(organizationId);
      // The CRM itself says what the token stands for, and learns which user redeems it.
      const { card, file } = await askCrm(link, 'POST', 'shares/redeem', {
        body: { token, byUserId },
        answer: crmSharedRule,
        insists: true,
      });
      // The browser hands this token back when the message is sent, and cardOf opens it then. So
      // the card in a message comes from here and not from what the browser claims.
      const shared = { card, cardToken: cardToken(organizationId, card) };
      // A record without a file ends here and needs no storage.
      if (!file) return shared;
      // Stands before the download, so that nothing is fetched if this fails.
      needStorage(member);
      const content = await fetchFromCrm(link, `documents/${card.id}/file`, { byUserId });
      const kept = { organizationId, name: file.fileName, uploadedById: membershipId };
      const { id } = await addFile([content], kept);
      // It is there already.
      write(() => noteFiled(id, card.url));
      // Read after noteFiled, so that the answer can include what was just noted about the file.
      return { ...shared, file: fileInfo(id) };
    },
  ),
];

function cardOf(token: string, { organizationId }: Member): CrmCard {
  const sealed = unseal(token);
  // A token that cannot be opened leads to the same refusal as one from another organization, so
  // the sender cannot tell the two apart.
  const told = sealed === undefined ? undefined : (JSON.parse(sealed) as SealedCard);
  if (told?.organizationId === organizationId) return told.card;
  const message = 'The record from Halvo CRM cannot be sent any more. Add it again.';
  // The last argument names the field of the message that is at fault.
  throw new Refusal(422, 'invalid', message, ['crmCard']);
}

export const crmCard: MessageCard<CrmCard> = {
  // An id without a row is simply absent from the map.
  read: (_, recordIds) =>
    new Map(
      all<{ id: string; card: string }>(
        sql`select id, card from crmCards where id in ${anyOf(recordIds)}`,
      ).map(({ id, card }) => [id, JSON.parse(card) as CrmCard]),
    ),
  isForwarded: true,
  // Stores a copy of the card and returns the id by which read finds it later. Later changes in
  // the CRM do not reach this copy.
  goesAlong: (member, token) => {
    const card = cardOf(token, member);
    // A new id for each sending, so one token can go with several messages.
    const id = randomUUID();
    insert('crmCards', { id, organizationId: member.organizationId, card: JSON.stringify(card) });
    return id;
  },
};
