import { isActiveAccount } from '@platform/server/account/leaving';
import { findUser } from '@platform/server/account/users';
import type { Db } from '@platform/server/database';
import type { Platform } from '@platform/server/platform';
import type { AiReplyConfig } from '@/aiops/reply/replyConfig';

/** Who may run AI accounts. Nobody speaks in the name of somebody suspended. */
export function isAiOperator(db: Db, userID: string): boolean {
  const user = findUser(db, userID);
  return user?.role === 'admin' && user.aiOperator === 1 && isActiveAccount(db, userID);
}

interface AiSettings {
  isPaused: boolean;
  /** null before the first save */
  replyConfig: Partial<AiReplyConfig> | null;
  reachedOutOn: string;
}

export function aiSettingsOf(db: Db, userID: string): AiSettings {
  const row = db.get<{ paused: 0 | 1; replyConfig: string; reachedOutOn: string }>(
    'select paused, replyConfig, reachedOutOn from aiSettings where userID = ?',
    userID,
  );
  return {
    isPaused: row?.paused === 1,
    replyConfig: row?.replyConfig ? (JSON.parse(row.replyConfig) as Partial<AiReplyConfig>) : null,
    reachedOutOn: row?.reachedOutOn ?? '',
  };
}

const ensureSettings = (db: Db, userID: string) =>
  db.run('insert or ignore into aiSettings (userID) values (?)', userID);

/** What was about to be said is not said later either. */
export function pauseAi(db: Db, userID: string, paused: boolean): void {
  db.transact(() => {
    ensureSettings(db, userID);
    db.run('update aiSettings set paused = ? where userID = ?', paused ? 1 : 0, userID);
    if (paused) db.run('delete from aiErrands where userID = ?', userID);
  });
}

export function storeReplyConfig(db: Db, userID: string, config: Partial<AiReplyConfig>): void {
  db.transact(() => {
    ensureSettings(db, userID);
    db.run('update aiSettings set replyConfig = ? where userID = ?', JSON.stringify(config), userID);
  });
}

/** Takes a deleted account out of the lists of people whom the AI answers or leaves alone. */
export function dropFromLists(db: Db, personID: string): void {
  const rows = db.all<{ userID: string }>('select userID from aiSettings where instr(replyConfig, ?)', personID);
  for (const { userID } of rows) {
    const { replyConfig } = aiSettingsOf(db, userID);
    const userList = replyConfig?.userList?.filter((listed) => listed !== personID);
    storeReplyConfig(db, userID, { ...replyConfig, ...(userList && { userList }) });
  }
}

/** Whether the AI of this operator may say anything at all now. */
export const mayAiSpeak = ({ db }: Platform, operatorID: string): boolean =>
  isAiOperator(db, operatorID) && !aiSettingsOf(db, operatorID).isPaused;
