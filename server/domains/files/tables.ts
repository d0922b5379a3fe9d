export const fileTables = [
  `create table fileRecords (                 -- the stored files that people can open
    id text primary key references files on delete cascade,
    organizationId text not null references organizations on delete cascade,
    uploadedById text references memberships on delete set null,      -- null: it came with an e-mail
    scan text not null default 'not_scanned'
  ) strict, without rowid;
  create table filePictures (                 -- how it is shown: pictures written anew by us
    fileId text not null references fileRecords on delete cascade,
    size text not null,                       -- thumbnail, view, full
    pictureId text not null,                  -- a stored file of its own
    primary key (fileId, size)
  ) strict, without rowid;
  create table fileCarriers (                 -- what it can be read with
    fileId text not null references fileRecords on delete cascade,
    carrierId text not null,                  -- a ticket's message, a reply that waits, a chat message
    organizationId text not null references organizations on delete cascade,
    ticketId text references tickets (id) on delete cascade,
    conversationId text references conversations on delete cascade,
    primary key (fileId, carrierId),
    check ((ticketId is null) <> (conversationId is null))
  ) strict, without rowid;
  create index filesOfCarrier on fileCarriers (carrierId);
  create index filesOfTicket on fileCarriers (ticketId);
  create index filesOfConversation on fileCarriers (conversationId);`,
];
