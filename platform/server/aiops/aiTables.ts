/**
 * Holds the SQL schema of the AI tables as one script, and beside it the names of the tables that
 * have a `userID` column. Each statement says `if not exists`, so the script can run again on an
 * existing database, but a column added here does not reach a table that is already there. What
 * `userID` means differs: in `aiAccounts` it is the AI account and `ownerID` its operator, while
 * in `aiActivity` it is the operator. All six tables are in `OWN_AI_TABLES`; a new one with that
 * column belongs there too.
 */
export const aiTables = `
  create table if not exists aiAccounts (
    userID text primary key,
    ownerID text not null,
    /** JSON text: what only the owner sees */
    profile text not null,
    isActive integer not null default 1
  ) strict;
  create index if not exists aiAccountsByOwner on aiAccounts (ownerID);
  /** of operators; replyConfig '' = never saved */
  create table if not exists aiSettings (
    userID text primary key,
    paused integer not null default 0,
    replyConfig text not null default '',
    /** the day of the latest message that the AI wrote first */
    reachedOutOn text not null default ''
  ) strict;
  create table if not exists aiActivity (
    id text primary key,
    /** the operator whose AI it was */
    userID text not null,
    kind text not null,
    speakerID text not null,
    speakerName text not null,
    targetID text not null,
    targetName text not null,
    replyToID text not null default '',
    text text not null,
    /** the message, or '' and 0 */
    conversationID text not null default '',
    seq integer not null default 0,
    clientMsgID text not null default '',
    commentID text not null default '',
    createdAt integer not null,
    deletedAt integer not null default 0
  ) strict;
  create index if not exists aiActivityByTime on aiActivity (userID, createdAt);
  create index if not exists aiActivityByMessage on aiActivity (conversationID, seq);
  create index if not exists aiActivityByPlace on aiActivity (targetID, createdAt);
  create table if not exists groupPumps (
    groupID text primary key,
    userID text not null,
    isPumping integer not null default 0,
    /** JSON text */
    config text not null,
    /** of the latest message that a person wrote there */
    heardLanguage text not null default '',
    roundsDay text not null default '',
    rounds integer not null default 0,
    nextRoundAt integer not null default 0
  ) strict;
  create table if not exists personaTemplates (
    templateID text primary key, userID text not null, lang text not null, template text not null,
    createdAt integer not null
  ) strict;
  /** what will be said soon; all is checked again when it is due */
  create table if not exists aiErrands (
    id integer primary key autoincrement,
    userID text not null,
    kind text not null,
    speakerID text not null,
    /** a group, a person or a post */
    targetID text not null,
    /** of the message that is answered, or 0 */
    seq integer not null default 0,
    dueAt integer not null
  ) strict;
  create index if not exists aiErrandsByTime on aiErrands (dueAt);
`;

/** Those with a column `userID`. */
export const OWN_AI_TABLES = [
  'aiAccounts',
  'aiSettings',
  'aiActivity',
  'groupPumps',
  'personaTemplates',
  'aiErrands',
] as const;
