import { databaseMethod } from './openDatabase';
import { type DbRecord, objectToRow, renameKeys, rowsToObjects } from './rows';
import { insertGroupRow, selectGroups, selectSuperGroups } from './sharedStatements';
import { insertSql, type Row, sameRow, sql, updateSql } from './sqlText';
import { foundRecord, insertInTurn, run, searchRecords, selectRecords, selectValues, updateFound } from './statements';

const GROUP = { booleans: ['displayIsRead'], columnKeys: { name: 'groupName' } };

const REQUEST = {
  columnKeys: {
    face_url: 'groupFaceURL',
    user_face_url: 'userFaceURL',
    handle_msg: 'handledMsg',
    handle_time: 'handledTime',
  },
};

const groupRow = (group: DbRecord): Row => objectToRow(renameKeys(group, { groupName: 'name' }));

const requestRow = (request: DbRecord): Row =>
  objectToRow(
    renameKeys(request, {
      groupFaceURL: 'face_url',
      userFaceURL: 'user_face_url',
      handledMsg: 'handle_msg',
      handledTime: 'handle_time',
    }),
  );

const groupIs = (groupID: string) => sql`group_id = ${groupID}`;

const WORKING_GROUPS = 'FROM local_groups WHERE group_type = 2';

/** The user's own requests and those to the groups that the user manages lie in tables of one form. */
const requestMethods = (table: string) => ({
  insert: databaseMethod((database, request: string) =>
    run(database, insertSql(table, [requestRow(JSON.parse(request))])),
  ),

  remove: databaseMethod((database, groupID: string, userID: string) =>
    run(database, `DELETE FROM ${table} WHERE ${groupIs(groupID)} AND ${sql`user_id = ${userID}`}`),
  ),

  update: databaseMethod((database, request: string) => {
    const row = requestRow(JSON.parse(request));
    return run(database, updateSql(table, row, sameRow(row, 'group_id', 'user_id')));
  }),

  list: databaseMethod((database) =>
    selectRecords(database, `SELECT * FROM ${table} ORDER BY create_time DESC`, REQUEST),
  ),
});

const ownRequests = requestMethods('local_group_requests');
const managedRequests = requestMethods('local_admin_group_requests');

export const groupMethods = {
  insertGroup: databaseMethod(async (database, group: string) => {
    await insertGroupRow(database, groupRow(JSON.parse(group)));
    return '';
  }),

  deleteGroup: databaseMethod((database, groupID: string) =>
    run(database, `DELETE FROM local_groups WHERE ${groupIs(groupID)}`),
  ),

  updateGroup: databaseMethod((database, groupID: string, group: string) =>
    run(database, updateSql('local_groups', groupRow(JSON.parse(group)), groupIs(groupID))),
  ),

  getJoinedGroupList: databaseMethod(async (database) => {
    const [groups] = await selectGroups(database);
    return rowsToObjects(groups, GROUP.booleans, GROUP.columnKeys);
  }),

  getGroupInfoByGroupID: databaseMethod(async (database, groupID: string) => {
    const groups = await selectRecords(database, `SELECT * FROM local_groups WHERE ${groupIs(groupID)}`, GROUP);
    return foundRecord(groups, `no group with id ${groupID}`);
  }),

  getAllGroupInfoByGroupIDOrGroupName: databaseMethod(
    (database, keyword: string, byGroupID: boolean, byGroupName: boolean) =>
      searchRecords(database, 'local_groups', [byGroupID && 'group_id', byGroupName && 'name'], keyword, GROUP),
  ),

  subtractMemberCount: databaseMethod((database, groupID: string) =>
    run(database, `UPDATE local_groups SET member_count = member_count - 1 WHERE ${groupIs(groupID)}`),
  ),

  addMemberCount: databaseMethod((database, groupID: string) =>
    run(database, `UPDATE local_groups SET member_count = member_count + 1 WHERE ${groupIs(groupID)}`),
  ),

  getJoinedWorkingGroupIDList: databaseMethod((database) =>
    selectValues(database, `SELECT group_id ${WORKING_GROUPS}`),
  ),

  getJoinedWorkingGroupList: databaseMethod((database) => selectRecords(database, `SELECT * ${WORKING_GROUPS}`, GROUP)),

  getGroupMemberAllGroupIDs: databaseMethod((database) =>
    selectValues(database, 'SELECT DISTINCT group_id FROM local_group_members'),
  ),

  getGroups: databaseMethod((database, ids: string) =>
    selectRecords(database, sql`SELECT * FROM local_groups WHERE group_id IN (${JSON.parse(ids)})`, GROUP),
  ),

  batchInsertGroup: databaseMethod((database, groups: string) =>
    insertInTurn(database, 'local_groups', JSON.parse(groups).map(groupRow)),
  ),

  deleteAllGroup: databaseMethod((database) => run(database, 'DELETE FROM local_groups')),

  getJoinedSuperGroupList: databaseMethod(async (database) => {
    const [groups] = await selectSuperGroups(database);
    return rowsToObjects(groups);
  }),

  getJoinedSuperGroupIDList: databaseMethod((database) =>
    selectValues(database, 'SELECT group_id FROM local_super_groups'),
  ),

  getSuperGroupInfoByGroupID: databaseMethod(async (database, groupID: string) => {
    const groups = await selectRecords(database, `SELECT * FROM local_super_groups WHERE ${groupIs(groupID)} LIMIT 1`);
    return foundRecord(groups, `no super group with id ${groupID}`);
  }),

  deleteSuperGroup: databaseMethod((database, groupID: string) =>
    database.exec(`DELETE FROM local_super_groups WHERE ${groupIs(groupID)}`),
  ),

  insertSuperGroup: databaseMethod((database, group: string) =>
    database.exec(insertSql('local_super_groups', [groupRow(JSON.parse(group))])),
  ),

  updateSuperGroup: databaseMethod((database, groupID: string, group: string) =>
    updateFound(
      database,
      updateSql('local_super_groups', groupRow(JSON.parse(group)), groupIs(groupID)),
      'updateSuperGroup',
    ),
  ),

  insertGroupRequest: ownRequests.insert,
  deleteGroupRequest: ownRequests.remove,
  updateGroupRequest: ownRequests.update,
  getSendGroupApplication: ownRequests.list,

  insertAdminGroupRequest: managedRequests.insert,
  deleteAdminGroupRequest: managedRequests.remove,
  updateAdminGroupRequest: managedRequests.update,
  getAdminGroupApplication: managedRequests.list,
};
