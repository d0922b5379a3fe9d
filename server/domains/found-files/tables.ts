/**
 * Sets up the word search over files that went with tickets or chat messages. `foundFiles` holds
 * the text, `fileParts` is an index without content of its own, and both share `rowKey`, so a
 * row's key must stay as it is. The triggers mostly just note a key in `changedFiles` when
 * carriers, text, reading state or a ticket's mailbox or client change; a key noted twice stays
 * one row. Losing a carrier keeps the file's row, while deleting that row clears index and queue
 * at once. The last statements enter files carried already, oldest first, and ask for their words.
 */
export const foundFileTables = {
  'words in files': `
  create table foundFiles (                   -- files that went with an e-mail or a chat message
    rowKey integer primary key,               -- by which the index knows it
    fileId text not null unique references fileRecords on delete cascade,
    text text not null default '',            -- what stands in it
    pictureText text not null default ''      -- the same, read from pictures and scans
  ) strict;
  create virtual table fileParts using fts5 (
    parts, content = '', contentless_delete = 1, detail = none, tokenize = 'ascii'
  );
  create table changedFiles (rowKey integer primary key) strict;       -- the index does not know them as they are now

  create trigger findCarriedFile after insert on fileCarriers when new.area in ('tickets', 'chat') begin
    insert into foundFiles (fileId) values (new.fileId) on conflict do nothing;
    insert into fileCopies (fileId, copy, state, askedAt)
      values (new.fileId, 'words', 'waiting', strftime('%Y-%m-%dT%H:%M:%fZ')) on conflict do nothing;
    insert into changedFiles select rowKey from foundFiles where fileId = new.fileId on conflict do nothing;
  end;
  create trigger leaveCarriedFile after delete on fileCarriers begin
    insert into changedFiles select rowKey from foundFiles where fileId = old.fileId on conflict do nothing;
  end;
  create trigger readFoundFile after update of text, pictureText on foundFiles begin
    insert into changedFiles values (new.rowKey) on conflict do nothing;
  end;
  create trigger askToReadFile after insert on fileCopies when new.copy like '%words' begin
    insert into changedFiles select rowKey from foundFiles where fileId = new.fileId on conflict do nothing;
  end;
  create trigger endReadingFile after update of state on fileCopies when new.copy like '%words' begin
    insert into changedFiles select rowKey from foundFiles where fileId = new.fileId on conflict do nothing;
  end;
  create trigger moveFilesOfTicket after update of mailboxId, clientId on tickets
    when old.mailboxId is not new.mailboxId or old.clientId is not new.clientId begin
    insert into changedFiles
      select rowKey from fileCarriers join foundFiles using (fileId)
      where placeId = new.id or placeId in (select id from conversations where ticketId = new.id)
      on conflict do nothing;
  end;
  create trigger forgetFoundFile after delete on foundFiles begin
    delete from fileParts where rowid = old.rowKey;
    delete from changedFiles where rowKey = old.rowKey;
  end;

  insert into foundFiles (fileId)
    select id from files where id in (select fileId from fileCarriers where area in ('tickets', 'chat')) order by createdAt;
  insert into changedFiles select rowKey from foundFiles;
  insert into fileCopies (fileId, copy, state, askedAt)
    select fileId, 'words', 'waiting', strftime('%Y-%m-%dT%H:%M:%fZ') from foundFiles;`,
};
