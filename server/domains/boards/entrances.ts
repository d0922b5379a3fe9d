/** The code and the link by which people without an account come to a board. */

import { randomInt } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import { settings } from '#server/core/settings.ts';
import type { BoardShareState } from '#shared/records/boards.ts';
import type { ShareSettings } from '#shared/rules/boards.ts';
import { boardCodeAlphabet } from '#shared/vocabulary/boards.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

type Kind = 'code' | 'link';

const CODE_LENGTH = 8;
const CODE_LIFE_MS = DAY_MS;

export const newCode = (): string =>
  Array.from({ length: CODE_LENGTH }, () => boardCodeAlphabet[randomInt(boardCodeAlphabet.length)]).join('');

/** The board that a code or the key of a link leads to. Nobody new comes to one that is over: its hosts could not close it. */
export const boardBehind = (entrance: string): string | undefined =>
  get<{ boardId: string }>(
    sql`select boardId from boardEntrances join boards on boards.id = boardId
        where hash = ${hashOf(entrance)} and (expiresAt is null or expiresAt > ${now()}) and finishedAt is null`,
  )?.boardId;

export function shareStateOf(boardId: string): BoardShareState {
  const rows = all<{ kind: Kind; sealed: string; expiresAt: string | null }>(
    sql`select kind, sealed, expiresAt from boardEntrances where boardId = ${boardId}`,
  );
  const of = (wanted: Kind) => rows.find(({ kind }) => kind === wanted);
  // Sealed with another key it cannot be shown any more, and the host makes a new one.
  const open = (wanted: Kind) => unseal(of(wanted)?.sealed ?? '') ?? null;
  const [code, linkKey] = [open('code'), open('link')];
  return {
    code,
    codeExpiresAt: code && (of('code')?.expiresAt ?? null),
    joinUrl: `${settings.url}/lumra-join`,
    link: linkKey && `${settings.url}/j/${linkKey}`,
  };
}

/** Part of a write. */
export function changeEntrances(boardId: string, { code, link }: Pick<ShareSettings, 'code' | 'link'>): void {
  const before = shareStateOf(boardId);
  if (code === 'new' || (code === 'renew' && !before.code)) {
    put(boardId, 'code', newCode(), fromNow(CODE_LIFE_MS));
  } else if (code === 'renew') {
    run(
      sql`update boardEntrances set expiresAt = ${fromNow(CODE_LIFE_MS)}
          where boardId = ${boardId} and kind = 'code'`,
    );
  } else if (code === 'off') close(boardId, 'code');
  if (link === 'new' || (link === 'on' && !before.link)) put(boardId, 'link', newKey(), null);
  else if (link === 'off') close(boardId, 'link');
}

function put(boardId: string, kind: Kind, secret: string, expiresAt: string | null): void {
  run(
    sql`insert into boardEntrances (boardId, kind, hash, sealed, expiresAt)
        values (${boardId}, ${kind}, ${hashOf(secret)}, ${seal(secret)}, ${expiresAt})
        on conflict (boardId, kind) do update
          set hash = excluded.hash, sealed = excluded.sealed, expiresAt = excluded.expiresAt`,
  );
}

const close = (boardId: string, kind: Kind) =>
  run(sql`delete from boardEntrances where boardId = ${boardId} and kind = ${kind}`);
