import { databaseMethod } from './openDatabase';
import { type DbRecord, objectToRow, renameKeys } from './rows';
import { insertFriendRow } from './sharedStatements';
import { insertSql, type Row, sameRow, sql, updateSql } from './sqlText';
import { foundRecord, insertInTurn, run, searchRecords, selectRecords, selectValues } from './statements';

const FRIEND = { booleans: ['isPinned'], columnKeys: { friend_user_id: 'userID', name: 'nickname' } };

const blackRow = (black: DbRecord): Row =>
  objectToRow(renameKeys(black, { userID: 'block_user_id', name: 'nickname' }));

const friendRow = (friend: DbRecord): Row =>
  objectToRow(renameKeys(friend, { userID: 'friend_user_id', nickname: 'name' }));

const friendIs = (ownerUserID: unknown, friendUserID: unknown) =>
  sql`owner_user_id = ${ownerUserID} AND friend_user_id = ${friendUserID}`;

const blackIs = (ownerUserID: unknown, blockUserID: unknown) =>
  sql`owner_user_id = ${ownerUserID} AND block_user_id = ${blockUserID}`;

const requestIs = (fromUserID: unknown, toUserID: unknown) =>
  sql`from_user_id = ${fromUserID} AND to_user_id = ${toUserID}`;

export const relationMethods = {
  getBlackList: databaseMethod((database) =>
    selectRecords(database, 'SELECT * FROM local_blacks', { columnKeys: { block_user_id: 'userID' } }),
  ),

  getBlackListUserID: databaseMethod((database) => selectRecords(database, 'SELECT block_user_id FROM local_blacks')),

  getBlackInfoByBlockUserID: databaseMethod((database, blockUserID: string, ownerUserID: string) =>
    selectRecords(database, `SELECT * FROM local_blacks WHERE ${blackIs(ownerUserID, blockUserID)} LIMIT 1`),
  ),

  getBlackInfoList: databaseMethod((database, ids: string) =>
    selectRecords(database, sql`SELECT * FROM local_blacks WHERE block_user_id IN (${JSON.parse(ids)})`),
  ),

  insertBlack: databaseMethod((database, black: string) =>
    run(database, insertSql('local_blacks', [blackRow(JSON.parse(black))])),
  ),

  deleteBlack: databaseMethod((database, blockUserID: string, ownerUserID: string) =>
    run(database, `DELETE FROM local_blacks WHERE ${blackIs(ownerUserID, blockUserID)}`),
  ),

  updateBlack: databaseMethod((database, black: string) => {
    const row = objectToRow(JSON.parse(black));
    return run(database, updateSql('local_blacks', row, sameRow(row, 'owner_user_id', 'block_user_id')));
  }),

  insertFriendRequest: databaseMethod((database, request: string) =>
    run(database, insertSql('local_friend_requests', [objectToRow(JSON.parse(request))])),
  ),

  deleteFriendRequestBothUserID: databaseMethod((database, fromUserID: string, toUserID: string) =>
    run(database, `DELETE FROM local_friend_requests WHERE ${requestIs(fromUserID, toUserID)}`),
  ),

  updateFriendRequest: databaseMethod((database, request: string) => {
    const row = objectToRow(JSON.parse(request));
    return run(database, updateSql('local_friend_requests', row, sameRow(row, 'from_user_id', 'to_user_id')));
  }),

  getRecvFriendApplication: databaseMethod((database, userID: string) =>
    selectRecords(
      database,
      sql`SELECT * FROM local_friend_requests WHERE to_user_id = ${userID} ORDER BY create_time DESC`,
    ),
  ),

  getSendFriendApplication: databaseMethod((database, userID: string) =>
    selectRecords(
      database,
      sql`SELECT * FROM local_friend_requests WHERE from_user_id = ${userID} ORDER BY create_time DESC`,
    ),
  ),

  getFriendApplicationByBothID: databaseMethod((database, fromUserID: string, toUserID: string) =>
    selectRecords(database, `SELECT * FROM local_friend_requests WHERE ${requestIs(fromUserID, toUserID)} LIMIT 1`),
  ),

  getBothFriendReq: databaseMethod((database, userA: string, userB: string) =>
    selectRecords(
      database,
      `SELECT * FROM local_friend_requests WHERE ${requestIs(userA, userB)} OR ${requestIs(userB, userA)}`,
    ),
  ),

  insertFriend: databaseMethod(async (database, friend: string) => {
    await insertFriendRow(database, friendRow(JSON.parse(friend)));
    return '';
  }),

  deleteFriend: databaseMethod((database, friendUserID: string, ownerUserID: string) =>
    run(database, `DELETE FROM local_friends WHERE ${friendIs(ownerUserID, friendUserID)}`),
  ),

  updateFriend: databaseMethod((database, friend: string) => {
    const row = friendRow(JSON.parse(friend));
    return run(database, updateSql('local_friends', row, sameRow(row, 'owner_user_id', 'friend_user_id')));
  }),

  getAllFriendList: databaseMethod((database, ownerUserID: string) =>
    selectRecords(database, sql`SELECT * FROM local_friends WHERE owner_user_id = ${ownerUserID}`, FRIEND),
  ),

  searchFriendList: databaseMethod(
    (database, keyword: string, byUserID: boolean, byNickname: boolean, byRemark: boolean) => {
      const columns = [byUserID && 'friend_user_id', byNickname && 'name', byRemark && 'remark'];
      return searchRecords(database, 'local_friends', columns, keyword, FRIEND);
    },
  ),

  getFriendInfoByFriendUserID: databaseMethod(async (database, friendUserID: string, ownerUserID: string) => {
    const condition = friendIs(ownerUserID, friendUserID);
    const friends = await selectRecords(database, `SELECT * FROM local_friends WHERE ${condition} LIMIT 1`, FRIEND);
    return foundRecord(friends, `no friend with id ${friendUserID}`);
  }),

  getFriendInfoList: databaseMethod((database, ids: string) =>
    selectRecords(database, sql`SELECT * FROM local_friends WHERE friend_user_id IN (${JSON.parse(ids)})`, FRIEND),
  ),

  getPageFriendList: databaseMethod((database, offset: number, count: number, ownerUserID: string) =>
    selectRecords(
      database,
      sql`SELECT * FROM local_friends WHERE owner_user_id = ${ownerUserID}
          ORDER BY name LIMIT ${Number(count)} OFFSET ${Number(offset)}`,
      FRIEND,
    ),
  ),

  updateColumnsFriend: databaseMethod((database, ids: string, changes: string) =>
    run(
      database,
      updateSql('local_friends', friendRow(JSON.parse(changes)), sql`friend_user_id IN (${JSON.parse(ids)})`),
    ),
  ),

  getFriendListCount: databaseMethod(async (database) => {
    const [count] = await selectValues(database, 'SELECT COUNT(*) FROM local_friends');
    return count;
  }),

  batchInsertFriend: databaseMethod((database, friends: string) =>
    insertInTurn(database, 'local_friends', JSON.parse(friends).map(friendRow)),
  ),

  deleteAllFriend: databaseMethod((database) => run(database, 'DELETE FROM local_friends')),
};
