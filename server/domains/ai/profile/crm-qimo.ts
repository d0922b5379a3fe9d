/** The CRM may have a Halvo Qimo of its own. An Owner can join the two, which then share one business profile. */
import { setTimeout } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { Refusal } from '#server/core/refusal.ts';
import { askCrm, unlessRefused } from '#server/domains/crm/public/ask.ts';
import { type LinkRow, linkOf, needLink } from '#server/domains/crm/public/link.ts';
import { crmQimoOf, noteCrmQimo } from '#server/domains/qimo/public/access.ts';
import { type CrmQimo, crmQimoRule } from '#shared/rules/crm-exchange.ts';
import { keepProfile, profileOf } from './kept-profile.ts';

/** Part of a write: what the CRM has just told. */
function takeIn(organizationId: string, { enabled, profile }: CrmQimo, joins = false): void {
  const before = crmQimoOf(organizationId);
  const isJoined = enabled && (joins || before === 'joined');
  const state = isJoined ? 'joined' : enabled ? 'offered' : null;
  if (state !== before) noteCrmQimo(organizationId, state);
  const ours = profileOf(organizationId);
  if (!isJoined || !profile || (!joins && ours && ours.updatedAt >= profile.updatedAt)) return;
  keepProfile(organizationId, profile);
  emit({ organizationId }, { type: 'settings' });
}

const SOON_MS = 2000;

/**
 * Asks what is new there. Only where the profile is shared somebody waits for it, and not for long: what comes later, open pages
 * hear of by themselves.
 */
export async function newsFromCrm(organizationId: string): Promise<void> {
  const link = linkOf(organizationId);
  if (!link) return;
  const looking = look(link).catch((error: unknown) => {
    if (!(error instanceof Refusal)) console.error(error);
  });
  if (crmQimoOf(organizationId) === 'joined') {
    await Promise.race([looking, setTimeout(SOON_MS, undefined, { ref: false })]);
  }
}

async function look(link: LinkRow): Promise<void> {
  const there = await askCrm(link, 'GET', 'qimo', { answer: crmQimoRule });
  write(() => {
    if (linkOf(link.organizationId)?.id === link.id) takeIn(link.organizationId, there);
  });
}

const looking = outgoingKind<object>('look for the CRM’s Halvo Qimo', {
  send: ({ organizationId }) => {
    const link = linkOf(organizationId);
    return link ? unlessRefused(() => look(link)) : Promise.resolve(undefined);
  },
  retryAfter: untilItArrives,
});

/** Part of the write in which the CRM is connected. */
export function askAfterQimo(organizationId: string): void {
  const { id } = needLink(organizationId);
  sendOut(looking, { organizationId, receiverId: id, data: {}, about: 'qimo' });
}

/** From now on the CRM's profile counts. */
export async function joinCrm({ organizationId, userId }: Member): Promise<void> {
  const link = needLink(organizationId);
  const there = await askCrm(link, 'PUT', 'qimo/joined', {
    body: { byUserId: userId },
    answer: crmQimoRule,
    insists: true,
  });
  if (!there.enabled) throw new Refusal(409, 'not_there', 'Halvo CRM has no Halvo Qimo to join any more.');
  write(() => {
    takeIn(organizationId, there, true);
    if (!there.profile) sendToCrm(organizationId);
  });
}

const telling = outgoingKind<object>('business profile for the CRM', {
  send: ({ organizationId }) => {
    const [link, profile] = [linkOf(organizationId), profileOf(organizationId)];
    if (!link || !profile || crmQimoOf(organizationId) !== 'joined') return Promise.resolve(undefined);
    return unlessRefused(() => askCrm(link, 'PUT', 'qimo/profile', { body: profile, insists: true }));
  },
  retryAfter: untilItArrives,
});

/** Part of the write that changes it. */
export function sendToCrm(organizationId: string): void {
  const link = linkOf(organizationId);
  if (!link || crmQimoOf(organizationId) !== 'joined') return;
  sendOut(telling, { organizationId, receiverId: link.id, data: {}, about: 'business profile' });
}
