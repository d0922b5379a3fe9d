/**
 * Holds the SQL for the four tables behind the clock, the connections and time off. Their rows
 * hang on an organization and go when its row is deleted. The keys carry rules that the code leans
 * on: one status per person and organization, which the clock replaces, and one hook per
 * organization, found by its unique secret. A link is stored under the hash of its key, so the key
 * cannot be read back from it.
 */
export const standInTables = {
  'the stand-in of the time tracker': `
  create table standInTimeLinks (               -- who may read who is on the clock
    keyHash text primary key,
    organizationId text not null references organizations on delete cascade,
    at text not null
  ) strict, without rowid;
  create table standInTimes (                   -- how people are; who is missing is off
    organizationId text not null references organizations on delete cascade,
    email text not null,
    status text not null,
    since text not null,
    primary key (organizationId, email)
  ) strict, without rowid;
  create table standInTimeOff (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    asked text not null,                        -- as it was sent to Halvo Varno, as JSON
    state text not null,
    note text,                                  -- what came of sending it, or why it was decided so
    at text not null
  ) strict, without rowid;
  create table standInTimeHooks (
    organizationId text primary key references organizations on delete cascade,
    secret text not null unique,                -- the end of its events address
    code text                                   -- what Halvo Varno gave
  ) strict, without rowid;`,
};
