/** Puts copies of files into the documents of clients. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { encodedName, pathOf, type StoredFile } from '#server/core/files.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { askCrm } from '#server/domains/crm/public/ask.ts';
import { needLink } from '#server/domains/crm/public/link.ts';
import { readableFile } from '#server/domains/files/public/access.ts';
import { fileInfo, noteFiled } from '#server/domains/files/public/records.ts';
import { fileInCrmRule } from '#shared/rules/crm.ts';
import { crmFiledRule } from '#shared/rules/crm-exchange.ts';
import { isCrmFilable, splitFileName } from '#shared/vocabulary/files.ts';

export const filingRoutes = [
  route(
    'POST',
    '/files/:file/crm',
    { can: 'chat.use', sees: { file: readableFile }, body: fileInCrmRule },
    async ({ member, file, body: { clientId, clientKey } }) => {
      const link = needLink(member.organizationId);
      if (wasFiled(file.id, clientKey)) return fileInfo(file.id);
      const filed = await askCrm(link, 'POST', 'documents', {
        query: { clientId },
        file: { path: pathOf(file.id), headers: headersFor(member, file) },
        onceAs: file.id,
        answer: crmFiledRule,
        insists: true,
      });
      return write(() => {
        const { organizationId, membershipId } = member;
        run(
          sql`insert into crmFilings (fileId, organizationId, clientId, clientKey, byId, at)
              values (${file.id}, ${organizationId}, ${clientId}, ${clientKey}, ${membershipId}, ${now()})
              on conflict do nothing`,
        );
        noteFiled(file.id, filed.url);
        return fileInfo(file.id);
      });
    },
  ),
];

/** Whether this very filing has arrived before, and only its answer was lost. */
function wasFiled(fileId: string, clientKey: string | undefined): boolean {
  const file = fileInfo(fileId);
  if (!file.crm) {
    if (!isCrmFilable(file)) {
      throw new Refusal(422, 'invalid', 'Halvo CRM does not take this kind of file.');
    }
    if (file.arriving) throw new Refusal(409, 'arriving', 'This file is still on its way.');
    if (file.scan === 'pending') {
      throw new Refusal(409, 'scanning', 'This file is still being checked for viruses.');
    }
    return false;
  }
  const filing = get<{ clientKey: string | null }>(
    sql`select clientKey from crmFilings where fileId = ${fileId}`,
  );
  if (clientKey !== undefined && filing?.clientKey === clientKey) return true;
  throw new Refusal(409, 'filed', 'This file is already in Halvo CRM.');
}

const LONGEST_HEADER = 600;

function headersFor({ userId }: Member, { id, name }: StoredFile): Record<string, string> {
  const [carrier] = all<{ area: string; carrierId: string; placeId: string }>(
    sql`select area, carrierId, placeId from fileCarriers where fileId = ${id} and area in ('tickets', 'chat')`,
  );
  if (!carrier) throw new Refusal(422, 'invalid', 'Send this file first, then it can be saved to Halvo CRM.');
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
  for (let length = stem.length; length > 0; length -= 1) {
    const encoded = encodedName(stem.slice(0, length).toWellFormed() + ext);
    if (encoded.length <= LONGEST_HEADER) return encoded;
  }
  return encodedName(`file${ext}`).slice(0, LONGEST_HEADER);
}
