/**
 * What people are told, wherever they are. Everything begins with `notify` (`server/core/notify.ts`).
 *
 * take-news.ts    a piece of news becomes notifications, cards on open pages and a push
 * items.ts        notifications and cards as their reader gets them
 * settings.ts     what each person wants to hear of; `mayReach` decides
 * pushing/        to desktop apps and browsers: plan.ts says to which and when, payload.ts what they get
 * missed.ts       the e-mail of what stayed unread
 */
import { all, run, sql, update, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import { sidebarOf } from '#server/domains/chat/public/sidebar.ts';
import type { PushDevice, WebPushSetup } from '#shared/records/notifications.ts';
import { markReadRule, notificationSettingsRule } from '#shared/rules/notifications.ts';
import { pushDeviceRule, webPushRemovalRule, webPushRule } from '#shared/rules/push.ts';
import { writeDemoNews } from './demo.ts';
import {
  markRead,
  notificationsOf,
  ownNotification,
  popupCard,
  readMessages,
  settleAnsweredChat,
  unreadBesideChat,
  unreadNews,
} from './items.ts';
import { keepPushDevice, keepWebPush, pushTables } from './public/push-devices.ts';
import { pushKeys } from './pushing/keys.ts';
import { pushPreview, toldTo } from './pushing/preview.ts';
import { allPushed } from './pushing/sending.ts';
import { changeSettings, settingsOf } from './settings.ts';
import { notificationTables } from './tables.ts';
import { takeNews } from './take-news.ts';

/**
 * Looks by user and not by session, so a person can switch off a device from another one. Once it
 * is inactive it is not found any more, so a second DELETE of the same device does not get
 * through.
 */
const ownDevice = recordOf<{ platform: string; sessionId: string | null }>(
  sql`pushDevices`,
  ({ userId }) => sql`userId = ${userId} and active`,
  'This device is not here any more.',
);

/**
 * Spread into the routes that change something; those that just read give `guests` alone.
 */
const everyone = { can: 'everyone', guests: true } as const;

/**
 * Ties the functions of this domain to the hooks and routes of the server. Functions marked as
 * part of a write open none themselves, which is why the routes wrap markRead and changeSettings
 * in `write`.
 */
export const domain: Domain = {
  name: 'notifications',
  after: ['chat', 'mail'],
  tables: { ...pushTables, ...notificationTables },
  notExported: ['notifications', 'notificationSettings', 'missedNews', 'pushDevices', 'webPushKey'],
  demo: writeDemoNews,
  takeNews,
  unreadNews,
  readMessages,
  tellVisitor: settleAnsweredChat,
  settled: allPushed,
  atEnd: {
    membership: ({ membershipId }) => {
      // Goes by the membership, so what the same user was told in another organization stays.
      run(sql`delete from notifications where membershipId = ${membershipId}`);
    },
    newTicket: ({ ticketId }) => {
      // The rows are deleted for everybody at once, not marked as read, and `returning` gives the
      // people whose open pages have to hear of it. If nobody had such a row, no event goes out.
      const people = all<{ id: string }>(
        sql`delete from notifications where ticketId = ${ticketId} and kind = 'new_ticket' returning membershipId as id`,
      );
      if (people.length > 0) emit({ membershipIds: people.map(({ id }) => id) }, { type: 'notification' });
    },
  },
  routes: [
    route('GET', '/notifications', { guests: true }, ({ member }) => ({ data: notificationsOf(member) })),
    route(
      'POST',
      '/notifications/read',
      { ...everyone, side: 'push', body: markReadRule },
      ({ member, body }) => write(() => markRead(member, body)),
    ),
    route(
      'GET',
      '/notifications/:notification/popup',
      { guests: true, sees: { notification: ownNotification } },
      ({ member, notification }) => popupCard(member, notification.id),
    ),
    route('GET', '/notifications/settings', { guests: true }, ({ member }) => settingsOf(member)),
    route(
      'PUT',
      '/notifications/settings',
      { ...everyone, body: notificationSettingsRule },
      ({ member, body }) =>
        write(() => {
          changeSettings(member, body);
          // The event is addressed to the user, not to the one membership. The answer below is
          // read after the change, so it has the settings as they now stand.
          emit({ userIds: [member.userId] }, { type: 'settings' });
          return settingsOf(member);
        }),
    ),

    accountRoute(
      'GET',
      '/chat/messages/:message/push-preview',
      { sees: { message: toldTo } },
      ({ message }) => pushPreview(message),
    ),
    route('GET', '/push/badge', { guests: true }, ({ member }) => {
      const { channels, direct } = sidebarOf(member);
      // The badge adds two counts that must not overlap: unread messages of conversations that are
      // not muted, and the notifications that unreadBesideChat finds outside of those. With 3 and
      // 2 unread in two channels, 40 in a muted one and one unread notification from a thread, it
      // is 3 + 2 + 1 = 6. A mention in the muted channel would add one more, through its
      // notification.
      const heard = [...channels, ...direct].filter(({ notify }) => notify !== 'muted');
      return { badge: heard.reduce((sum, { unread }) => sum + unread, unreadBesideChat(member)) };
    }),
    route('GET', '/push/web', { guests: true }, (): WebPushSetup => ({ publicKey: pushKeys().publicKey })),
    route('PUT', '/push/web', { ...everyone, body: webPushRule }, ({ member, body }) => ({
      renewed: keepWebPush(member, body),
    })),
    route('POST', '/push/web/remove', { ...everyone, body: webPushRemovalRule }, ({ member, body }) =>
      write(() => {
        // The row itself goes here, whereas DELETE on a device just makes it inactive. The user is
        // part of the condition, so knowing an endpoint is not enough to remove somebody else's.
        // An endpoint that is not there deletes nothing and raises no error.
        run(
          sql`delete from pushDevices
              where platform = 'web' and token = ${body.endpoint} and userId = ${member.userId}`,
        );
      }),
    ),
    route('GET', '/push/devices', { guests: true }, ({ member: { userId, sessionId } }) => ({
      data: all<Omit<PushDevice, 'active'> & { active: number; sessionId: string | null }>(
        sql`select id, active, label, platform, sessionId, lastPushAt from pushDevices
            where userId = ${userId} and sessionId is not null and platform <> 'ios_voip' order by createdAt`,
      ).map(
        ({ sessionId: its, active, ...device }): PushDevice => ({
          ...device,
          active: active === 1,
          thisSession: its === sessionId,
        }),
      ),
    })),
    route('PUT', '/push/devices', { ...everyone, side: 'push', body: pushDeviceRule }, ({ member, body }) =>
      keepPushDevice(member, body),
    ),
    route('DELETE', '/push/devices/:device', { ...everyone, sees: { device: ownDevice } }, ({ device }) =>
      write(() => {
        // An iPhone rings over an address of its own.
        const { id, sessionId } = device;
        // For any platform but ios the value is null, and comparing with null is never true in
        // SQL, so just the chosen device is switched off. For an ios device the ios_voip row of
        // the same session goes with it; the list of devices leaves that row out, so its owner
        // could not pick it there.
        const isItsToo = sql`platform = 'ios_voip' and sessionId = ${device.platform === 'ios' ? sessionId : null}`;
        update('pushDevices', { active: false }, sql`id = ${id} or (${isItsToo})`);
      }),
    ),
  ],
};
