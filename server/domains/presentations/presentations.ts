/** Presentations as they are stored: how they begin, how one finds them, and how they end. */
import { randomInt } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { tellOfEnd } from '#server/core/areas.ts';
import { now, nowInMs } from '#server/core/clock.ts';
import { get, insert, run, type Sql, sql, update, whenWritten } from '#server/core/database.ts';
import type { StoredFile } from '#server/core/files.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { recordOf } from '#server/core/records.ts';
import { seal } from '#server/core/secrets.ts';
import { tellOfCard } from '#server/domains/chat/public/cards.ts';
import { carryFiles, releaseFiles } from '#server/domains/files/public/carriers.ts';
import type { SibboPresence } from '#shared/records/presentations.ts';
import { splitFileName } from '#shared/vocabulary/files.ts';
import {
  initialPresentationState,
  isJoinCode,
  joinCodeAlphabet,
} from '#shared/vocabulary/presentation-model.ts';
import { PRESENTER_AWAY_MS } from '#shared/vocabulary/presentations.ts';
import { closeRoomSoon } from './room.ts';
import { forgetState, keepState, OVER } from './states.ts';

export type PresentationRow = {
  id: string;
  organizationId: string;
  presenterId: string;
  fileId: string | null;
  title: string;
  /** Sealed, like the link's key. */
  code: string;
  link: string;
  openMic: number;
  sibbo: SibboPresence | null;
  startedAt: string;
  heardAt: string;
  endedAt: string | null;
};

/** For its presenter, while it runs: also once another page of theirs has gone to another of their organizations. */
export const ownPresentation = recordOf<PresentationRow>(
  sql`presentations`,
  ({ userId }) =>
    sql`presenterId in (select members.id from members where members.userId = ${userId}) and endedAt is null`,
  OVER,
);

/** Among those that run. */
export const presentationWhere = (condition: Sql): PresentationRow | undefined =>
  get<PresentationRow>(sql`select * from presentations where endedAt is null and ${condition}`);

const CODE_LENGTH = 6;

function newCode(): string {
  const letters = Array.from(
    { length: CODE_LENGTH },
    () => joinCodeAlphabet[randomInt(joinCodeAlphabet.length)],
  );
  const code = letters.join('');
  return presentationWhere(sql`codeHash = ${hashOf(code)}`) ? newCode() : code;
}

/** Whose code it is or was. A hall may try it for a while after the end. */
export const wasCode = (key: string): boolean =>
  isJoinCode(key) && get(sql`select 1 from presentations where codeHash = ${hashOf(key)}`) !== undefined;

/** Part of a write. Answers its id, and the key of its link. */
export function startPresentation(
  { organizationId, membershipId: presenterId }: Pick<Member, 'organizationId' | 'membershipId'>,
  file: Pick<StoredFile, 'id' | 'name'>,
): { id: string; linkKey: string } {
  const id = crypto.randomUUID();
  const [code, linkKey] = [newCode(), newKey()];
  insert('presentations', {
    id,
    organizationId,
    presenterId,
    fileId: file.id,
    title: splitFileName(file.name).stem,
    code: seal(code),
    codeHash: hashOf(code),
    link: seal(linkKey),
    linkHash: hashOf(linkKey),
    startedAt: now(),
    heardAt: now(),
  });
  keepState(id, initialPresentationState);
  // Whoever comes late finds it, also when the message that it came with was deleted.
  carryFiles([file.id], { area: 'presentations', placeId: id, id });
  scheduleIn(endWhenAlone, PRESENTER_AWAY_MS, { id });
  return { id, linkKey };
}

/** Their page may be closed, or the computer asleep. */
const endWhenAlone = dueJob('end a presentation without its presenter', ({ id }: { id: string }) => {
  const presentation = presentationWhere(sql`id = ${id}`);
  if (!presentation) return;
  const left = Date.parse(presentation.heardAt) + PRESENTER_AWAY_MS - nowInMs();
  if (left > 0) scheduleIn(endWhenAlone, left, { id });
  else endPresentation(id);
});

/** Part of a write: the presenter's page has told that it is there. */
export const hearPresenter = (which: Sql): number =>
  update('presentations', { heardAt: now() }, sql`endedAt is null and ${which}`);

/** Part of a write. */
export function endPresentation(id: string): void {
  if (update('presentations', { endedAt: now() }, sql`id = ${id} and endedAt is null`) === 0) return;
  forgetState(id);
  run(sql`delete from presentationViewers where presentationId = ${id}`);
  releaseFiles(id);
  tellOfEnd('presentation', { presentationId: id });
  tellOfCard({ name: 'presentation', recordId: id });
  whenWritten(() => closeRoomSoon(id));
}
