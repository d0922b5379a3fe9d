/*
 * Holds the SQL that builds the tables of boards, as one named step per change to the schema. The
 * first step creates the base tables, and later ones alter them or add tables that refer to them,
 * so the steps depend on the order in which they are written. Nearly everything hangs on a row of
 * boards through cascading deletes: pages, items, people, entrances and links go with their board,
 * and keys and batches go with their person. Some steps also fill in rows that exist already, and
 * triggers keep each board's byte count from then on.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * SQLite adds a not-null column only with a default, hence the zeros. The board's bytes are summed
 * before the triggers exist; afterwards an item that grows from 120 to 150 bytes adds 150 - 120 =
 * 30. Setting only the deleted flag changes no weight, since the update trigger watches item
 * alone. boardItems keeps its rowid because snapshotFor orders by it. Null counts as distinct in a
 * unique constraint, so many people without a membership fit on one board. The key of
 * boardEntrances allows one entrance of each kind per board. crmTaskId references nothing, so no
 * cascade clears those links when a task goes.
 */
export const boardTables: TableChanges = {
  boards: `
    create table boards (
      id text primary key,
      organizationId text not null references organizations on delete cascade,
      title text not null,
      format text not null,
      settings text not null default '{}',          -- what differs from BOARD_DEFAULTS, as JSON
      seq integer not null default 0,               -- number of the last change
      finishedAt text,
      createdAt text not null,
      updatedAt text not null
    ) strict;
    create index boardsOfOrganization on boards (organizationId, updatedAt);
    create table boardPages (
      id text not null,
      boardId text not null references boards on delete cascade,
      title text not null,
      position integer not null,
      primary key (boardId, id)
    ) strict, without rowid;
    create table boardItems (
      id text not null,
      boardId text not null references boards on delete cascade,
      pageId text not null,
      kind text not null,
      groupId text,
      deleted integer not null,
      item text not null,                           -- BoardItem as JSON, sent as it stands
      primary key (boardId, id)
    ) strict;
    create index boardItemsInFrames on boardItems (boardId, groupId) where groupId is not null;
    create table boardPeople (
      id text primary key,
      boardId text not null references boards on delete cascade,
      membershipId text references memberships on delete cascade,   -- null for visitors
      name text,                                                    -- of visitors
      kind text not null,
      role text not null,
      colour integer not null,
      removedAt text,
      unique (boardId, membershipId)
    ) strict;
    create table boardKeys (
      hash text primary key,                        -- the key itself is never stored
      personId text not null references boardPeople on delete cascade,
      sessionId text references sessions on delete cascade
    ) strict, without rowid;
    create index boardKeysOfPeople on boardKeys (personId);
    create index boardKeysOfSessions on boardKeys (sessionId);
    create table boardBatches (                     -- what has come, so that it counts once
      personId text not null references boardPeople on delete cascade,
      key text not null,
      seq integer not null,
      at text not null,
      primary key (personId, key)
    ) strict, without rowid;
    create index boardBatchesByTime on boardBatches (at);`,
  'boards that anybody can join': `
    alter table boards add column finishTo text references conversations on delete set null;
    alter table boards add column fromChat integer not null default 0;    -- the assistant laid it out from one
    alter table boards add column timerEndsAt text;
    alter table boards add column madeBy text;                            -- the request that made it
    create unique index boardsByRequest on boards (madeBy) where madeBy is not null;
    create table boardEntrances (                   -- what people without an account type or open
      boardId text not null references boards on delete cascade,
      kind text not null,                           -- code, link
      hash text not null unique,
      sealed text not null,                         -- since the hosts see it again
      expiresAt text,
      primary key (boardId, kind)
    ) strict, without rowid;
    create table boardLinks (                       -- notes that stand for tickets
      id text not null,                             -- of the note
      boardId text not null references boards on delete cascade,
      ticketId text not null references tickets (id) on delete cascade,
      primary key (boardId, id)
    ) strict, without rowid;
    create index boardLinksOfTickets on boardLinks (ticketId);`,

  'how much lies on a board': `
    alter table boards add column bytes integer not null default 0;            -- of its items, deleted ones too
    update boards set bytes =
      (select coalesce(sum(octet_length(item)), 0) from boardItems where boardId = boards.id);
    create trigger weighNewItem after insert on boardItems begin
      update boards set bytes = bytes + octet_length(new.item) where id = new.boardId;
    end;
    create trigger weighChangedItem after update of item on boardItems begin
      update boards set bytes = bytes + octet_length(new.item) - octet_length(old.item) where id = new.boardId;
    end;
    create trigger weighRemovedItem after delete on boardItems begin
      update boards set bytes = bytes - octet_length(old.item) where id = old.boardId;
    end;
    alter table boardItems add column changedAfter integer not null default 0; -- the board's change before its own last one`,

  'boards that finish, and boards on screens': `
    alter table boards add column finishedById text references memberships on delete set null;  -- null: by itself
    alter table boards add column pdf text;                -- due, posted, no_room, no_place; null: nobody wants one
    alter table boards add column pdfById text references memberships on delete set null;       -- in whose name it goes
    alter table boards add column pdfForGuests integer not null default 0;  -- that person knows that guests see its numbers
    -- The assistant laid it out for this person alone, until they approve it.
    alter table boards add column draftOf text references memberships on delete cascade;
    -- Of a screen: the member who put the board there. It shows what members see, as long as that person is one.
    alter table boardPeople add column broughtById text references memberships on delete cascade;
    create index boardsWithPdfDue on boards (id) where pdf = 'due';`,

  'boards of meetings': `
    alter table boards add column fromMeeting integer not null default 0;`,

  'notes that stand for tasks': `
    create table boardTaskLinks (
      id text not null,                             -- of the note
      boardId text not null references boards on delete cascade,
      taskId text not null references tasks (id) on delete cascade,
      primary key (boardId, id)
    ) strict, without rowid;
    create index boardLinksOfTasks on boardTaskLinks (taskId);`,

  'boards made up without an AI engine': `
    alter table boards add column sample integer not null default 0;
    update boards set sample = 1 where draftOf is not null and title like 'Sample board (not real)%';`,

  'notes that stand for tasks in the CRM': `
    create table boardCrmTaskLinks (
      id text not null,                             -- of the note
      boardId text not null references boards on delete cascade,
      crmTaskId text not null,                      -- the CRM's
      primary key (boardId, id)
    ) strict, without rowid;`,

  'people who only read in the organization': `
    alter table boardPeople add column roleForReader integer not null default 0;  -- a host chose it for somebody who only reads
    update boardPeople set role = 'editor'
      where role = 'viewer' and membershipId in (select id from memberships where role = 'read_only');`,
};
