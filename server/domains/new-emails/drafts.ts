/** E-mails that somebody began. Everyone who sends from the same mailbox can go on with them. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, type Sql, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import { chosenPeople, hiddenMailboxes, visibleMailbox } from '#server/domains/mail/public/access.ts';
import type { EmailDraft } from '#shared/records/emails.ts';
import { type EmailDraftChange, emailDraftRule } from '#shared/rules/emails.ts';
import { applyRule, id as idRule } from '#shared/rules/form.ts';

/**
 * What is stored as JSON in `content`. The mailbox has a column of its own because queries filter
 * by it, and `seen` only serves the comparison.
 */
type DraftContent = Omit<EmailDraftChange, 'mailboxId' | 'seen'>;

/**
 * `updatedAt` doubles as the version of a draft: people send it back as `seen`. `basis` is the
 * `seen` that came with the last save.
 */
type Row = {
  id: string;
  organizationId: string;
  mailboxId: string | null;
  content: string;
  updatedById: string | null;
  updatedAt: string;
  basis: string | null;
};

/** A condition on the table `emailDrafts`. What has no mailbox any more stays with whoever saved it last. */
export const sharedDrafts = (member: Member): Sql => {
  const { organizationId, membershipId } = member;
  const inUse = sql`select id from mailboxes
      where organizationId = ${organizationId} and removedAt is null`;
  // A draft in a mailbox that is hidden from the member stays hidden, even if they saved it last.
  // The second half only applies once the mailbox is gone or was never set.
  return sql`emailDrafts.organizationId = ${organizationId} and (
      (mailboxId in (${inUse}) and mailboxId not in ${anyOf(hiddenMailboxes(member))})
      or (updatedById = ${membershipId} and (mailboxId is null or mailboxId not in (${inUse}))))`;
};

/** Pages make the ids of new drafts, so the id of none is a place for one. */
const draftPlace: Finder<{ id: string; draft?: Row }> = (id, member) => {
  const draft = get<Row>(sql`select * from emailDrafts where id = ${id} and ${sharedDrafts(member)}`);
  // Without this second look, a draft that the member may not see would pass for a free id, and
  // saving would write over it.
  const isTaken = !draft && get(sql`select 1 from emailDrafts where id = ${id}`);
  if (isTaken || !applyRule(idRule, id).ok) throw notFound('This draft is not here any more.');
  return { id, draft };
};

const can = 'ticket.work';

export const draftRoutes = [
  route('GET', '/emails/drafts', { can }, ({ member }) => ({ data: draftsFor(member) })),
  route(
    'PUT',
    '/emails/drafts/:draft',
    { can, sees: { draft: draftPlace }, body: emailDraftRule },
    ({ member, draft: { id, draft }, body }) =>
      write(() => {
        const { seen, mailboxId, ...content } = body;
        if (mailboxId) visibleMailbox(mailboxId, member);
        // Leaving `seen` out skips the comparison, whereas null says that there was no draft when
        // the person began.
        if (seen !== undefined) needSeen(member, draft, seen);
        // Those who could see the draft in its old mailbox are told here. `saveDraft` tells the
        // people of the new one, who may be others.
        if (draft) tellOfDrafts(draft);
        return saveDraft(member, id, mailboxId, content, seen);
      }),
  ),
  route('DELETE', '/emails/drafts/:draft', { can, sees: { draft: draftPlace } }, ({ draft: { draft } }) =>
    write(() => draft && dropDraft(draft)),
  ),
];

function draftsFor(member: Member, which = sql`true`): EmailDraft[] {
  // Left joins keep a draft in the list when its last writer can't be found any more; `by` is null
  // then.
  const rows = all<Row & { name: string | null }>(
    sql`select emailDrafts.*, displayName as name from emailDrafts
          left join memberships on memberships.id = updatedById left join users on users.id = userId
        where ${sharedDrafts(member)} and ${which} order by updatedAt desc`,
  );
  return rows.map(({ id, mailboxId, content, updatedById, updatedAt, name }) => ({
    id,
    mailboxId,
    ...(JSON.parse(content) as DraftContent),
    mine: updatedById === member.membershipId,
    by: name === null ? null : { name },
    updatedAt,
  }));
}

/** Part of a write. */
export function saveDraft(
  member: Member,
  id: string,
  mailboxId: string | null,
  content: DraftContent,
  basis: string | null = null,
): EmailDraft {
  const { organizationId, membershipId } = member;
  const saved = {
    mailboxId,
    content: JSON.stringify(content),
    updatedById: membershipId,
    updatedAt: laterThan(id),
    basis,
  };
  // An update that touches no row means that the draft is new. `organizationId` is only written on
  // insert, so a draft never changes its organization here.
  if (!update('emailDrafts', saved, sql`id = ${id}`)) insert('emailDrafts', { id, organizationId, ...saved });
  tellOfDrafts({ organizationId, mailboxId, updatedById: membershipId });
  // Read back through `sharedDrafts`, so the caller must have made sure that the member can see
  // the mailbox.
  const [draft] = draftsFor(member, sql`emailDrafts.id = ${id}`);
  if (!draft) throw new Error('The draft has just been written.');
  return draft;
}

/** Two saves in one millisecond are two all the same. */
function laterThan(id: string): string {
  const last = get<{ updatedAt: string }>(sql`select updatedAt from emailDrafts where id = ${id}`)?.updatedAt;
  const time = now();
  // If the last save was at 10:00:00.005 and the clock says the same, this one gets 10:00:00.006.
  // With equal times, `needSeen` would take an outdated text for the current one.
  return last && last >= time ? new Date(Date.parse(last) + 1).toISOString() : time;
}

/** Part of a write: the draft goes with the e-mail that it became, if that is what its sender read. */
export function takeDraft(member: Member, { id, seen }: { id: string; seen: string | null }): void {
  // Throws if the id belongs to a draft that this member can't see.
  const { draft } = draftPlace(id, member, {});
  // The page had an id ready but no draft was ever saved under it, so there is nothing to take.
  if (!draft && seen === null) return;
  if (!draft) throw changed('Somebody has sent or deleted this draft meanwhile. Your text is still here.');
  needSeen(member, draft, seen);
  dropDraft(draft);
}

/**
 * Needs the row as it was read, since the mailbox in it decides who hears of the deletion.
 */
function dropDraft(draft: Row): void {
  run(sql`delete from emailDrafts where id = ${draft.id}`);
  tellOfDrafts(draft);
}

/** `seen`: when the draft that the person read was saved last, null when there was none. */
function needSeen({ membershipId }: Member, draft: Row | undefined, seen: string | null): void {
  // No draft means nothing that could be written over.
  if (!draft || draft.updatedAt === seen) return;
  // Their own save, whose answer was lost.
  if (draft.updatedById === membershipId && draft.basis === seen) return;
  // Reached if a colleague saved last, or if the person's own last save began from another version
  // than the one they hold now.
  const name = get<{ name: string }>(
    sql`select displayName as name from memberships join users on users.id = userId
        where memberships.id = ${draft.updatedById}`,
  )?.name;
  throw changed(
    `${name ?? 'Somebody'} changed this draft meanwhile. Read it first; your text is still here.`,
  );
}

const changed = (message: string) => new Refusal(409, 'changed', message);

function tellOfDrafts({
  organizationId,
  mailboxId,
  updatedById,
}: Pick<Row, 'organizationId' | 'mailboxId' | 'updatedById'>): void {
  // If no people were chosen for the mailbox, the whole organization is told. Otherwise whoever
  // saved last is added, as they may not be among the chosen.
  const people = chosenPeople(mailboxId);
  const membershipIds = people && [...people, ...(updatedById ? [updatedById] : [])];
  emit(membershipIds ? { membershipIds } : { organizationId }, { type: 'email_drafts' });
}
