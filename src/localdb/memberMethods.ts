import { databaseMethod } from './openDatabase';
import { type DbRecord, objectToRow, renameKeys } from './rows';
import type { SqliteDatabase, SqlValue } from './sqliteConnection';
import { __vqLike, insertSql, type Row, sameRow, sql, updateSql } from './sqlText';
import { run, selectRecords, selectValues } from './statements';

const TABLE = 'local_group_members';

const select = (database: SqliteDatabase, rest = '', parameters?: SqlValue[]) =>
  selectRecords(
    database,
    `SELECT * FROM ${TABLE} ${rest}`,
    { columnKeys: { user_group_face_url: 'faceURL' } },
    parameters,
  );

const memberRow = (member: DbRecord): Row => objectToRow(renameKeys(member, { faceURL: 'user_group_face_url' }));

const inGroup = (groupID: string) => sql`WHERE group_id = ${groupID}`;

const oneMember = (groupID: string, userID: string) => inGroup(groupID) + sql` AND user_id = ${userID}`;

const page = (offset: number, count: number) => sql` LIMIT ${Number(count)} OFFSET ${Number(offset)}`;

const BY_ROLE = ' ORDER BY role_level DESC, join_time';

/** Which members a filter selects, and their order. */
const ROLE_FILTERS: Record<number, string> = {
  1: ' AND role_level = 100',
  2: ' AND role_level = 60 ORDER BY join_time',
  3: ' AND role_level = 20 ORDER BY join_time',
  4: ` AND role_level IN (20, 60)${BY_ROLE}`,
  5: ` AND role_level IN (100, 60)${BY_ROLE}`,
};
const ALL_BUT_ONE = 6;

export const memberMethods = {
  getGroupMemberInfoByGroupIDUserID: databaseMethod(async (database, groupID: string, userID: string) => {
    const [member] = await select(database, `${oneMember(groupID, userID)} LIMIT 1`);
    return member;
  }),

  getAllGroupMemberList: databaseMethod((database) => select(database)),

  getAllGroupMemberUserIDList: databaseMethod((database) => selectRecords(database, `SELECT user_id FROM ${TABLE}`)),

  getGroupMemberCount: databaseMethod(async (database, groupID: string) => {
    const [count] = await selectValues(database, `SELECT COUNT(*) FROM ${TABLE} ${inGroup(groupID)}`);
    return count;
  }),

  getGroupSomeMemberInfo: databaseMethod((database, groupID: string, userIDs: string) =>
    select(database, inGroup(groupID) + sql` AND user_id IN (${JSON.parse(userIDs)})`),
  ),

  getGroupAdminID: databaseMethod((database, groupID: string) =>
    selectValues(database, `SELECT user_id FROM ${TABLE} ${inGroup(groupID)} AND role_level = 60`),
  ),

  getGroupMemberListByGroupID: databaseMethod((database, groupID: string) => select(database, inGroup(groupID))),

  getGroupMemberListSplit: databaseMethod(
    (database, groupID: string, filter: number, offset: number, count: number, excludedUserID: string) => {
      const members = filter === ALL_BUT_ONE ? sql` AND user_id != ${excludedUserID}` : ROLE_FILTERS[filter];
      return select(database, inGroup(groupID) + (members ?? BY_ROLE) + page(offset, count));
    },
  ),

  getGroupMemberOwnerAndAdmin: databaseMethod((database, groupID: string) =>
    select(database, `${inGroup(groupID)} AND role_level IN (100, 60) ORDER BY role_level DESC`),
  ),

  getGroupMemberOwner: databaseMethod(async (database, groupID: string) => {
    const [owner] = await select(database, `${inGroup(groupID)} AND role_level = 100 LIMIT 1`);
    return owner;
  }),

  getGroupMemberListSplitByJoinTimeFilter: databaseMethod(
    (
      database,
      groupID: string,
      offset: number,
      count: number,
      from: number | undefined,
      to: number | undefined,
      excludedUserIDs: string,
    ) => {
      const excluded: string[] = JSON.parse(excludedUserIDs);
      const joined = sql` AND join_time BETWEEN ${Number(from ?? 0)} AND ${Number(to ?? 100_000_000_000)}`;
      const others = excluded.length > 0 ? sql` AND user_id NOT IN (${excluded})` : '';
      return select(database, `${inGroup(groupID)}${joined}${others} ORDER BY join_time DESC${page(offset, count)}`);
    },
  ),

  getGroupOwnerAndAdminByGroupID: databaseMethod((database, groupID: string) =>
    select(database, `${inGroup(groupID)} AND role_level IN (100, 60)`),
  ),

  getGroupMemberUIDListByGroupID: databaseMethod((database, groupID: string) =>
    selectValues(database, `SELECT user_id FROM ${TABLE} ${inGroup(groupID)}`),
  ),

  insertGroupMember: databaseMethod((database, member: string) =>
    run(database, insertSql(TABLE, [memberRow(JSON.parse(member))])),
  ),

  batchInsertGroupMember: databaseMethod(async (database, members: string) => {
    const rows: Row[] = (JSON.parse(members) ?? []).map(memberRow);
    return rows.length > 0 ? run(database, insertSql(TABLE, rows)) : '';
  }),

  deleteGroupMember: databaseMethod((database, groupID: string, userID: string) =>
    run(database, `DELETE FROM ${TABLE} ${oneMember(groupID, userID)}`),
  ),

  deleteGroupAllMembers: databaseMethod((database, groupID: string) =>
    run(database, `DELETE FROM ${TABLE} ${inGroup(groupID)}`),
  ),

  updateGroupMember: databaseMethod((database, member: string) => {
    const row = memberRow(JSON.parse(member));
    return run(database, updateSql(TABLE, row, sameRow(row, 'group_id', 'user_id')));
  }),

  updateGroupMemberField: databaseMethod((database, groupID: string, userID: string, changes: string) =>
    run(database, updateSql(TABLE, memberRow(JSON.parse(changes)), sql`group_id = ${groupID} AND user_id = ${userID}`)),
  ),

  searchGroupMembers: databaseMethod(
    (
      database,
      keyword: string,
      groupID: string,
      byNickname: boolean,
      byUserID: boolean,
      offset: number,
      count: number,
    ) => {
      const columns = [byUserID && 'user_id', byNickname && 'nickname'].filter(Boolean);
      const matches = columns.map((column) => `${column} LIKE ?1 ESCAPE '!'`).join(' OR ');
      const conditions = [matches && `(${matches})`, groupID && sql`group_id = ${groupID}`].filter(Boolean);
      const where = conditions.length > 0 ? `WHERE ${conditions.join(' AND ')}` : '';
      return select(
        database,
        `${where} ORDER BY join_time DESC${page(offset, count)}`,
        matches ? [__vqLike(keyword)] : [],
      );
    },
  ),

  getUserJoinedGroupIDs: databaseMethod((database, userID: string) =>
    selectValues(database, sql`SELECT group_id FROM local_group_members WHERE user_id = ${userID}`),
  ),

  getGroupMemberListByUserIDs: databaseMethod((database, groupID: string, filter: number, userIDs: string) =>
    select(
      database,
      inGroup(groupID) + sql` AND user_id IN (${JSON.parse(userIDs)})` + (ROLE_FILTERS[filter] ?? BY_ROLE),
    ),
  ),
};
