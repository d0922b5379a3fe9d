/**
 * Records on their way from a page of the CRM into a message box. The CRM hands over a token, which our server turns into the
 * card. Boxes register while they are shown; the one that had the focus last comes first.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import type { CrmShare } from '#shared/records/crm.ts';
import type { CrmCard } from '#shared/rules/crm.ts';
import { CRM_CARD_KINDS, type CrmCardKind } from '#shared/vocabulary/crm.ts';
import { crmEmbed, postToCrmHost } from '#web/foundation/host/crm-embed.ts';
import { translate } from '#web/foundation/words.ts';
import { redeemShare } from '../queries.ts';

type SharedCard = CrmCard & { file: { fileName: string; size: number; kind: string } | null };

/** From the CRM's page. Without a `requestId` it came by itself. */
export type ShareMessage = {
  v: 1;
  type: 'crm:share';
  requestId: string | null;
  token: string;
  card: SharedCard;
};
type ShareRefusal = {
  v: 1;
  type: 'crm:share-refused';
  requestId: string;
  reason: 'forbidden' | 'not_found' | 'error';
};

export type ShareResult = { ok: true; share: CrmShare } | { ok: false; message: string };

export const crmShareTimeoutMs = 15_000;
export const crmShareHoldMs = 60_000;

const waiting = new Map<string, (answer: ShareMessage | ShareRefusal) => void>();

/** Asks the CRM's page for a record that was dragged out of it. */
export async function requestCrmShare(kind: CrmCardKind, id: string): Promise<ShareResult> {
  if (!crmEmbed.active) {
    return { ok: false, message: translate('Open Halvo Varno from Halvo CRM to add records here.') };
  }
  const requestId = crypto.randomUUID();
  const { promise, resolve } = Promise.withResolvers<ShareMessage | ShareRefusal | null>();
  waiting.set(requestId, resolve);
  const timer = setTimeout(() => resolve(null), crmShareTimeoutMs);
  postToCrmHost({ v: 1, type: 'varno:share-request', requestId, kind, id });
  const answer = await promise;
  clearTimeout(timer);
  waiting.delete(requestId);
  if (!answer) return { ok: false, message: translate('Halvo CRM did not answer. Try again.') };
  if (answer.type === 'crm:share') return redeemCrmShare(answer.token);
  return { ok: false, message: translate('Halvo CRM did not allow that') };
}

export async function redeemCrmShare(token: string): Promise<ShareResult> {
  try {
    return { ok: true, share: await redeemShare(token) };
  } catch {
    return { ok: false, message: translate('That could not be added. Try again.') };
  }
}

/** False when nobody waits for it (any more). */
export function replyToShareRequest(requestId: string, answer: ShareMessage | ShareRefusal): boolean {
  const reply = waiting.get(requestId);
  reply?.(answer);
  return reply !== undefined;
}

export const refuseCrmShare = (requestId: string, reason: ShareRefusal['reason']): boolean =>
  replyToShareRequest(requestId, { v: 1, type: 'crm:share-refused', requestId, reason });

/** One open message box. */
export type ShareTarget = {
  conversationId: string | null;
  takes: (card: SharedCard) => boolean;
  take: (share: ShareMessage) => void;
};

/** The first one gets what comes. */
let targets: readonly ShareTarget[] = [];
let held: { share: ShareMessage; conversationId: string | null; until: number } | null = null;

/** `waitsForFocus`: it comes last until somebody writes there. Returns what takes it out again. */
export function registerCrmShareTarget(target: ShareTarget, waitsForFocus = false): () => void {
  targets = waitsForFocus ? [...targets, target] : [target, ...targets];
  if (!waitsForFocus) giveHeld(target);
  return () => {
    targets = targets.filter((one) => one !== target);
  };
}

function giveHeld(target: ShareTarget): void {
  if (!held) return;
  const { share, conversationId, until } = held;
  if (until < Date.now()) held = null;
  else if ((conversationId ?? target.conversationId) === target.conversationId && target.takes(share.card)) {
    held = null;
    target.take(share);
  }
}

export function focusCrmShareTarget(target: ShareTarget): void {
  if (targets.includes(target)) targets = [target, ...targets.filter((one) => one !== target)];
}

/** Gives it to an open message box, of this conversation when one is named. False when none takes it. */
export function deliverCrmShare(share: ShareMessage, conversationId: string | null = null): boolean {
  const target = targets.find(
    (one) => (conversationId === null || one.conversationId === conversationId) && one.takes(share.card),
  );
  target?.take(share);
  return target !== undefined;
}

/** Keeps it for the next message box that opens within a minute. */
export function holdCrmShare(share: ShareMessage, conversationId: string | null = null): void {
  held = { share, conversationId, until: Date.now() + crmShareHoldMs };
}

type TargetOptions = Pick<ShareTarget, 'conversationId' | 'takes'> & { waitForFocus?: boolean };

/** Registers a message box while it is shown. Answers what to call when it gets the focus. */
export function useCrmShareTarget(
  take: ShareTarget['take'],
  { conversationId, takes, waitForFocus = false }: TargetOptions,
): () => void {
  const takeNow = useEffectEvent(take);
  const takesNow = useEffectEvent(takes);
  const target = useRef<ShareTarget>(undefined);
  /** A box may open with the focus in it, before it is registered. */
  const hadFocus = useRef(false);
  useEffect(() => {
    target.current = { conversationId, takes: (card) => takesNow(card), take: (share) => takeNow(share) };
    const end = registerCrmShareTarget(target.current, waitForFocus);
    if (hadFocus.current) focusCrmShareTarget(target.current);
    return end;
  }, [conversationId, waitForFocus]);
  return () => {
    hadFocus.current = true;
    if (target.current) focusCrmShareTarget(target.current);
  };
}

/** What a drag out of the CRM's page carries, as JSON. */
export const crmShareDragType = 'application/x-halvo-crm-share';

type DraggedRecord = { kind: CrmCardKind; id: string; title: string };

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

/** Null for whatever is no record. */
export function parseCrmDrop(dragged: string): DraggedRecord | null {
  try {
    const { v, kind, id, title } = JSON.parse(dragged) as Record<string, unknown>;
    const known = CRM_CARD_KINDS.find((one) => one === kind);
    if (v !== 1 || !known || typeof id !== 'string' || !UUID.test(id) || typeof title !== 'string')
      return null;
    return { kind: known, id, title: title.slice(0, 300) };
  } catch {
    return null;
  }
}
