/** Puts copies of files into the documents of clients. */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { now } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { encodedName, pathOf, type StoredFile } from '#server/core/files.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { askCrm } from '#server/domains/crm/public/ask.ts';
import { clientForCard } from '#server/domains/crm/public/client-facts.ts';
import { needLink } from '#server/domains/crm/public/link.ts';
import { isFileGone, readableFile } from '#server/domains/files/public/access.ts';
import { fileInfo, noteFiled } from '#server/domains/files/public/records.ts';
import { fileInCrmRule } from '#shared/rules/crm.ts';
import { crmFiledRule } from '#shared/rules/crm-exchange.ts';
import type { NamedRef } from '#shared/rules/sibbo-lookups.ts';
import { isCrmFilable, splitFileName } from '#shared/vocabulary/files.ts';

export const filingRoutes = [
  route(
    'POST',
    '/files/:file/crm',
    { can: 'chat.use', sees: { file: readableFile }, body: fileInCrmRule },
    async ({ member, file, body: { clientId, clientKey } }) => {
      // Without a link the request ends here, before the file is looked at or anything is sent.
      needLink(member.organizationId);
      // A repeat with the same file, client and `clientKey` gets the normal answer again and
      // uploads nothing. Otherwise `wasFiled` has also checked that the file may be filed.
      if (wasFiled(file.id, clientId, clientKey)) return fileInfo(file.id);
      const { url } = await putIntoCrm(member, file, clientId);
      // The upload is awaited before this write starts, so the filing is noted only once the CRM
      // has answered with its `url`.
      return write(() => {
        noteFiling(member, file.id, { clientId, clientKey, url });
        return fileInfo(file.id);
      });
    },
  ),
];

/** Once, however often it is asked for. */
async function putIntoCrm(member: Member, file: StoredFile, clientId: string): Promise<{ url: string }> {
  try {
    // The file's own id serves as `onceAs`, so each attempt for the same file carries the same
    // value, whoever asks and whichever client is named. `headersFor` runs while the arguments are
    // built, and its refusal comes before anything is sent.
    return await askCrm(needLink(member.organizationId), 'POST', 'documents', {
      query: { clientId },
      file: { path: pathOf(file.id), headers: headersFor(member, file) },
      onceAs: file.id,
      answer: crmFiledRule,
      insists: true,
    });
  } catch (error) {
    // With another client: this server has lost its own note of that, or never got the answer.
    if (error instanceof Refusal && error.status === 409) throw alreadyFiled();
    // Refusals with another status, and errors of other kinds, go on to the caller unchanged.
    throw error;
  }
}

/** Pages and Sibbo's cards know it by its code. */
const alreadyFiled = () => new Refusal(409, 'filed', 'This file is already in Halvo CRM.');

type Filing = { clientId: string; clientKey: string | undefined; url: string };

/** Part of a write. */
function noteFiling(
  { organizationId, membershipId }: Member,
  fileId: string,
  { clientId, clientKey, url }: Filing,
): void {
  // A filing that was noted before keeps its row: when `reach` finds an earlier filing, `carryOut`
  // still comes through here, and the conflict is passed over.
  run(
    sql`insert into crmFilings (fileId, organizationId, clientId, clientKey, byId, at)
        values (${fileId}, ${organizationId}, ${clientId}, ${clientKey}, ${membershipId}, ${now()})
        on conflict do nothing`,
  );
  noteFiled(fileId, url);
}

/** The same when Sibbo proposes it. */
export const filingByCard = sibboAction('file.to_crm', {
  can: 'chat.use',
  // The client found earlier is used again without asking the CRM. `propose` hands the same client
  // on as `seen`.
  find: async (member, { clientId }, earlier: NamedRef | undefined) =>
    earlier ?? (await clientForCard(member, clientId, { insists: true })).client,
  propose: (member, { file: { fileId, place } }, { found: client }) => {
    if (place === 'crm') throw alreadyFiled();
    const { name } = readableFile(fileId, member);
    // Runs the same checks as the route does, so a file that cannot be filed never gets a card.
    needFilable(fileId);
    return { card: { file: { name, gone: false }, client }, seen: client };
  },
  waiting: (card, { file: { fileId } }) => ({
    ...card,
    file: { ...card.file, gone: isFileGone(fileId) },
  }),
  // The card's id takes the place of the route's `clientKey`. If this card's filing was noted
  // already, its stored address is returned instead of uploading again. What this returns becomes
  // the third argument of `carryOut`, which notes it.
  reach: async (member, { id, payload: { file, clientId } }) => {
    const stored = readableFile(file.fileId, member);
    if (wasFiled(stored.id, clientId, id)) return { url: fileInfo(stored.id).crm?.url ?? '' };
    return putIntoCrm(member, stored, clientId);
  },
  carryOut: (member, { id, payload: { file, clientId } }, { url }) => {
    noteFiling(member, file.fileId, { clientId, clientKey: id, url });
    return { result: { crmUrl: url } };
  },
});

/** Whether this very filing has arrived before, and only its answer was lost. */
function wasFiled(fileId: string, clientId: string, clientKey: string | undefined): boolean {
  // All three must match. The same file for another client, or under another key, is not a repeat
  // and goes on to `needFilable`, which refuses it if the file is in the CRM already.
  const same = get(
    sql`select 1 from crmFilings where fileId = ${fileId} and clientId = ${clientId} and clientKey = ${clientKey}`,
  );
  if (same) return true;
  needFilable(fileId);
  return false;
}

/**
 * The order decides which refusal is given: a file already in the CRM is reported as such even if
 * its kind would be refused too. The last two refusals concern passing states, so the same file
 * can succeed later.
 */
function needFilable(fileId: string): void {
  const file = fileInfo(fileId);
  if (file.crm) throw alreadyFiled();
  if (!isCrmFilable(file)) {
    throw new Refusal(422, 'crm_refused', 'Halvo CRM does not take this kind of file.');
  }
  if (file.arriving) throw new Refusal(409, 'arriving', 'This file is still on its way.');
  if (file.scan === 'pending') {
    throw new Refusal(409, 'scanning', 'This file is still being checked for viruses.');
  }
}

/**
 * Counted in encoded characters, not in letters of the name.
 */
const LONGEST_HEADER = 600;

function headersFor({ userId }: Member, { id, name }: StoredFile): Record<string, string> {
  // The first carrier found tells where the file came from. A file that neither a ticket nor a
  // chat message carries is refused below.
  const [carrier] = all<{ area: string; carrierId: string; placeId: string }>(
    sql`select area, carrierId, placeId from fileCarriers where fileId = ${id} and area in ('tickets', 'chat')`,
  );
  if (!carrier) throw new Refusal(422, 'invalid', 'Send this file first, then it can be saved to Halvo CRM.');
  // For a ticket the source id is the place, for a chat message it is the carrier itself.
  const isOnTicket = carrier.area === 'tickets';
  return {
    'content-type': 'application/octet-stream',
    'x-file-name': shortName(name),
    'x-by-user-id': userId,
    'x-varno-source': isOnTicket ? 'ticket' : 'message',
    'x-varno-source-id': isOnTicket ? carrier.placeId : carrier.carrierId,
  };
}

/** Headers hold letters of other scripts only as codes, which are up to nine times as long. */
function shortName(name: string): string {
  const { stem, ext } = splitFileName(name);
  // Shortens the stem one unit at a time and keeps the extension whole. If each letter takes nine
  // characters and `.pdf` four, 66 letters fit with 598, while 67 would need 607. A cut can split
  // a surrogate pair, and `toWellFormed` replaces the half that is left, so the encoder gets valid
  // text.
  for (let length = stem.length; length > 0; length -= 1) {
    const encoded = encodedName(stem.slice(0, length).toWellFormed() + ext);
    if (encoded.length <= LONGEST_HEADER) return encoded;
  }
  // Reached when the stem is empty, or when even its first unit is too long together with the
  // extension.
  return encodedName(`file${ext}`).slice(0, LONGEST_HEADER);
}
