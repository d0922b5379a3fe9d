/*
 * Turns what the server tells about a person's other apps into translated reasons, labels and
 * string keys.
 */
import type { ElsewhereApp } from '#shared/records/team.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * Keyed by the server's reason code. A code not listed, or none at all, gets the general sentence
 * in elsewhereReason.
 */
const REASONS: Readonly<Record<string, Word>> = {
  not_admin: wordKey('you are not an Owner or Administrator there'),
  owner_only: wordKey('they are an Owner there, and only an Owner can remove an Owner'),
  last_owner: wordKey('they are its only Owner'),
};

/** Why another app did not remove somebody. */
export const elsewhereReason = (reason: string | undefined): string =>
  translate(REASONS[reason ?? ''] ?? wordKey('something went wrong there; remove them in that app'));

export const elsewhereAppLabel = ({ app, orgName }: ElsewhereApp): string =>
  orgName ? `${app} (${orgName})` : app;

/**
 * Needs both parts, as one product may appear with several organizations: 'a' with '1' gives
 * 'a:1'.
 */
export const elsewhereTargetKey = ({ product, orgId }: ElsewhereApp): string => `${product}:${orgId}`;
