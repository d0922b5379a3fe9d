/** Incoming webhooks: whoever has the address posts into its channel, as the app. */
import { put, withId } from '#server/core/attempts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { limitOfEach } from '#server/core/limits.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { readJson } from '#server/core/requests/bodies.ts';
import { checked, openRoute, route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { limitOfNetwork } from '#server/core/strangers.ts';
import { nextTurn } from '#server/core/turns.ts';
import { readableConversation } from '#server/domains/chat/public/access.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { hookMessageRule, newWebhookRule } from '#shared/rules/apps.ts';
import { appFor, appsFor, tellOfApps } from './apps.ts';

const MOST_BYTES = 256 * 1024;

const webhookLimit = limitOfEach({
  most: 60,
  withinMs: 60_000,
  message: 'A webhook may post 60 messages a minute. Wait a moment.',
});
/** Nobody guesses an address, but trying costs us time. */
const wrongAddressLimit = limitOfNetwork({
  most: 60,
  withinMs: 60_000,
  message: 'Too many wrong addresses. Wait a minute.',
});

/**
 * The condition ties the webhook to the app in the same path, so the id of another app's webhook
 * is refused like one that is gone.
 */
const webhookOf = recordOf<{ conversationId: string }>(
  sql`appWebhooks`,
  (_, { app }) => sql`appId = ${app}`,
  'This webhook is turned off.',
);

type Hook = {
  id: string;
  appId: string;
  conversationId: string;
  name: string;
  /**
   * SQLite has no booleans, so this arrives as a number and is tested for truth.
   */
  archived: number;
};

/** For every address that is none, the answer is the same. */
export const noSuchAddress = (request: Request) => {
  // Counted here, on a failed lookup, so posts to a right address don't use up this allowance.
  wrongAddressLimit(request);
  return notFound('There is nothing at this address. It may have been turned off.');
};

export const webhookRoutes = [
  route(
    'POST',
    '/apps/:app/webhooks',
    { can: 'varno.manage', sees: { app: appFor }, body: newWebhookRule },
    ({ member, app, body }) =>
      write(() => {
        const conversation = readableConversation(body.conversationId, member);
        if (conversation.kind !== 'channel') throw forbidden('Apps post into channels only.');
        // Checked again at each post, because a channel can be archived long after its webhook was
        // made.
        if (conversation.archived) throw forbidden('This channel is archived.');
        const { id } = withId(member, body);
        // Nobody has read the one that a lost answer told.
        const secret = newKey();
        const { organizationId } = member;
        // The row keeps the hash alone, so the secret can't be read back later. The answer below
        // is where this route tells the address.
        const webhook = { id, conversationId: conversation.id, secretHash: hashOf(secret) };
        put('appWebhooks', webhook, { appId: app.id, organizationId, createdAt: now() });
        tellOfApps(member);
        const url = `${settings.url}/api/hooks/${id}/${secret}`;
        // Read after the put and within the same write, so the list already has the new webhook.
        const [whole] = appsFor(member, app.id);
        return {
          ...whole,
          webhooks: whole?.webhooks.map((webhook) => (webhook.id === id ? { ...webhook, url } : webhook)),
        };
      }),
  ),
  route(
    'DELETE',
    '/apps/:app/webhooks/:webhook',
    { can: 'varno.manage', sees: { app: appFor, webhook: webhookOf } },
    ({ member, webhook }) =>
      write(() => {
        // From here on the lookup in the posting route finds no row, so the old address gets the
        // same answer as one that never existed.
        run(sql`delete from appWebhooks where id = ${webhook.id}`);
        tellOfApps(member);
      }),
  ),
  openRoute('POST', '/api/hooks/:webhook/:secret', async (request, { webhook, secret }) => {
    await nextTurn();
    // A function, because it is asked twice: before the body is read, and again inside the write.
    // Id and hash must both match, so a wrong secret looks the same as an unknown id.
    const find = () =>
      get<Hook>(
        sql`select appWebhooks.id, appId, conversationId, apps.name, archived from appWebhooks
              join apps on apps.id = appId join conversations on conversations.id = conversationId
            where appWebhooks.id = ${webhook} and secretHash = ${hashOf(secret)}`,
      );
    // Comes before the body is read, so a wrong address doesn't make the server take in up to 256
    // KiB.
    if (!find()) throw noSuchAddress(request);
    // Counted per webhook, and after the address proved right: guesses with a wrong secret don't
    // use up its 60 a minute. A body that is then refused has still been counted.
    webhookLimit(webhook);
    // Waiting for the body has to happen before the write, whose callback runs without awaiting.
    const { text, threadId } = checked(hookMessageRule, await readJson(request, MOST_BYTES));
    return write(() => {
      // It may have been turned off while the request came.
      const hook = find();
      if (!hook) throw noSuchAddress(request);
      if (hook.archived) throw forbidden('This channel is archived.');
      update('appWebhooks', { lastUsedAt: now() }, sql`id = ${webhook}`);
      // Without a threadId this stays empty, and the message is posted without a parent.
      const parentId = threadId && threadOf(threadId, hook.conversationId);
      return {
        id: addMessage(hook.conversationId, {
          text,
          parentId,
          extras: { app: { id: hook.appId, name: hook.name } },
        }),
      };
    });
  }),
];

/** Whoever names a reply means the thread that it is in. */
function threadOf(messageId: string, conversationId: string): string {
  // Threads are one level deep. If m2 has the parentId m1, naming m2 gives m1; naming m1, whose
  // parentId is null, gives m1 itself. The conversation is part of the condition, so a webhook
  // can't reply in another channel.
  const thread = get<{ id: string }>(
    sql`select coalesce(parentId, id) as id from messages
        where id = ${messageId} and conversationId = ${conversationId} and kind <> 'system'`,
  );
  if (!thread) throw notFound('There is no message with this threadId in the channel.');
  return thread.id;
}
