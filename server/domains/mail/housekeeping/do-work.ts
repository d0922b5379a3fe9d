/** Does what waits for a mail server, as many e-mails at once as want the same. */
import type { CopyResponseObject, ImapFlow } from 'imapflow';
import { fromNow } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql, update, write } from '#server/core/database.ts';
import { waitAfter } from '#shared/wait-after.ts';
import { MARKING_HEADERS, markOnServer } from '../reading/imap-folders.ts';
import { openFolder, search } from '../reading/places.ts';
import { asMail, composed } from '../sending/compose.ts';
import { findNamed } from './find-named.ts';
import { foldersOn, type ServerFolder, type ServerFolders } from './server-folders.ts';
import { forgetServerMails } from './server-mails.ts';
import { dueWork, type SentEmail, type ServerAction } from './work.ts';

const MOST_AT_ONCE = 100;
const FIRST_WAIT_MS = 60_000;
const MOST_TRIES = 8;

type Work = {
  id: number;
  action: ServerAction;
  email: string | null;
  tries: number;
  /** Of an e-mail that lies there. */
  mailId: number;
  folder: ServerFolder;
  uidValidity: string | null;
  uid: number | null;
  messageId: string | null;
  mark: string | null;
  arrivedAt: string | null;
};

/** Answers how much there was to do. */
export async function doDueWork(client: ImapFlow, mailboxId: string): Promise<number> {
  const due = dueWork(sql`${mailboxId}`);
  const source = sql`serverWork left join serverMails on serverMails.id = mailId`;
  const next = get<Pick<Work, 'action' | 'folder'>>(
    sql`select action, folder from ${source} where ${due} order by serverWork.at, serverWork.id limit 1`,
  );
  if (!next) return 0;
  const works = all<Work>(
    sql`select serverWork.id, action, email, tries, mailId, folder, uidValidity, uid, messageId, mark, serverMails.at as arrivedAt
        from ${source} where ${due} and action = ${next.action} and folder is ${next.folder}
        order by serverWork.at, serverWork.id limit ${next.action === 'copy' ? 1 : MOST_AT_ONCE}`,
  );
  const hopeless = works.filter(({ tries }) => tries >= MOST_TRIES);
  if (hopeless.length > 0) {
    giveUp(mailboxId, next.action, hopeless);
    return hopeless.length;
  }
  // Before it is tried: some servers break off at a certain e-mail each time.
  write(() => postpone(works));
  try {
    if (next.action === 'copy') await saveCopies(client, works);
    else await treatMails(client, next.action, works);
  } catch (error) {
    if (!client.usable) throw error;
    console.error(`A mail server did not do what it was asked to (${next.action}).`, error);
    return works.length;
  }
  write(() => {
    run(sql`delete from serverWork where id in ${idsOf(works)}`);
    const isGone = sql`not exists (select 1 from ticketMessages where id = ticketMessageId)`;
    forgetServerMails(sql`id in ${anyOf(works.flatMap(({ mailId }) => mailId ?? []))} and ${isGone}`);
  });
  return works.length;
}

function giveUp(mailboxId: string, action: ServerAction, works: readonly Work[]): void {
  const { address } =
    get<{ address: string }>(sql`select address from mailboxes where id = ${mailboxId}`) ?? {};
  const what =
    action === 'copy' ? 'to keep a copy of a sent e-mail' : `${action}, for ${works.length} e-mails`;
  console.error(`Given up after ${MOST_TRIES} tries on the mail server of ${address}: ${what}.`);
  write(() => run(sql`delete from serverWork where id in ${idsOf(works)}`));
}

const idsOf = (works: readonly Work[]) => anyOf(works.map(({ id }) => id));

function postpone(works: readonly Work[]): void {
  for (const { id, tries } of works) {
    const at = fromNow(waitAfter(tries, FIRST_WAIT_MS));
    update('serverWork', { tries: tries + 1, at }, sql`id = ${id}`);
  }
}

async function saveCopies(client: ImapFlow, works: readonly Work[]): Promise<void> {
  const path = await foldersOn(client).make('sent');
  for (const { email: json } of works) {
    const { email, sentAt } = JSON.parse(json ?? '') as SentEmail;
    // Some servers add nothing to a folder that is held open for reading only.
    await client.mailboxOpen(path);
    // The server may keep one by itself, or have taken ours without our hearing of it.
    if ((await findNamed(client, email.messageId, sentAt)).length > 0) continue;
    await client.append(path, await composed(asMail(email, sentAt)), ['\\Seen'], sentAt);
  }
}

/** Where else an e-mail may lie that is not where it was. */
const ELSEWHERE: Partial<Record<ServerFolder, readonly ServerFolder[]>> = {
  inbox: ['moved', 'archive'],
  moved: ['inbox', 'archive'],
};

/** Those that are nowhere any more need nothing. */
async function treatMails(client: ImapFlow, action: ServerAction, works: readonly Work[]): Promise<void> {
  const folders = foldersOn(client);
  const [first] = works;
  if (!first) return;
  let left = works;
  for (const folder of [first.folder, ...(ELSEWHERE[first.folder] ?? [])]) {
    if (left.length === 0) return;
    const path = await folders.find(folder);
    // What somebody has put away is read, and lies where they want it.
    if (path === undefined || (folder === 'archive' && action !== 'trash')) continue;
    await client.mailboxOpen(path);
    const found = await findMails(client, left);
    await treat(client, action, folder, found, folders);
    left = left.filter((work) => !found.has(work));
  }
}

/** The numbers that the e-mails have in the open folder. */
async function findMails(client: ImapFlow, works: readonly Work[]): Promise<Map<Work, number>> {
  const uidValidity = String(openFolder(client).uidValidity);
  const found = new Map<Work, number>();
  const numbered = new Map(
    works.flatMap((work) =>
      work.uid && work.uidValidity === uidValidity ? [[work.uid, work] as const] : [],
    ),
  );
  for (const [uid, mark] of await marksOf(client, [...numbered.keys()])) {
    const work = numbered.get(uid);
    if (work?.mark === mark) found.set(work, uid);
  }
  for (const work of works) {
    if (found.has(work)) continue;
    const uid = await findAgain(client, work);
    if (uid !== undefined) found.set(work, uid);
  }
  return found;
}

/** Some senders give all their e-mails the same Message-ID. Where it is not sure which one is meant, none is. */
async function findAgain(
  client: ImapFlow,
  { messageId, mark, arrivedAt }: Work,
): Promise<number | undefined> {
  if (!messageId || !arrivedAt) return undefined;
  const uids = await findNamed(client, messageId, arrivedAt);
  if (mark === null) return uids.length === 1 ? uids[0] : undefined;
  const marks = await marksOf(client, uids);
  return uids.find((uid) => marks.get(uid) === mark);
}

async function marksOf(client: ImapFlow, uids: number[]): Promise<Map<number, string>> {
  const marks = new Map<number, string>();
  if (uids.length === 0) return marks;
  const mails = await client.fetchAll(uids, { uid: true, headers: MARKING_HEADERS }, { uid: true });
  for (const mail of mails) marks.set(mail.uid, await markOnServer(client, mail));
  return marks;
}

const GOES_TO: Partial<Record<ServerAction, ServerFolder>> = { move: 'moved', trash: 'trash' };

async function treat(
  client: ImapFlow,
  action: ServerAction,
  folder: ServerFolder,
  found: ReadonlyMap<Work, number>,
  folders: ServerFolders,
): Promise<void> {
  const to = GOES_TO[action];
  const target = to && to !== folder ? await folders.make(to) : undefined;
  // A ticket may have been restored meanwhile.
  const wanted = all<{ id: number }>(sql`select id from serverWork where id in ${idsOf([...found.keys()])}`);
  const works = [...found].filter(([{ id }]) => wanted.some((work) => work.id === id));
  const uids = works.map(([, uid]) => uid);
  if (uids.length === 0) return;
  if (action !== 'trash') need(await client.messageFlagsAdd(uids, ['\\Seen'], { uid: true }));
  if (target === undefined) return;
  const moved = await moveMails(client, uids, target);
  write(() => {
    for (const [{ mailId }, uid] of works) {
      if (action === 'trash') run(sql`delete from serverMails where id = ${mailId}`);
      else {
        const place = {
          uidValidity: moved.uidValidity?.toString() ?? null,
          uid: moved.uidMap?.get(uid) ?? null,
        };
        update('serverMails', { folder: 'moved', ...place }, sql`id = ${mailId}`);
      }
    }
  });
}

async function moveMails(client: ImapFlow, uids: number[], target: string): Promise<CopyResponseObject> {
  const byUid = { uid: true };
  if (['MOVE', 'UIDPLUS'].some((ability) => client.capabilities.has(ability))) {
    return need(await client.messageMove(uids, target, byUid));
  }
  // Such a server erases all that are marked as deleted, or none. A person may have marked some, and want them back.
  const copied = need(await client.messageCopy(uids, target, byUid));
  const areOthersMarked = (await search(client, { deleted: true })).some((uid) => !uids.includes(uid));
  need(
    areOthersMarked
      ? await client.messageFlagsAdd(uids, ['\\Deleted'], byUid)
      : await client.messageDelete(uids, byUid),
  );
  return copied;
}

function need<Answer>(answer: Answer | false): Answer {
  if (answer === false) throw new Error('It refused.');
  return answer;
}
