import { databaseMethod } from './openDatabase';
import { sql } from './sqlText';
import { inOneCommit, selectRecords } from './statements';

/** The part of a chat that has been fetched without a gap: not every start looks through all histories. */
export interface CompleteHistory {
  conversationID: string;
  /** from here on nothing is missing, */
  firstSeq: number;
  /** up to here */
  lastSeq: number;
}

export const completeHistoryMethods = {
  getCompleteHistories: databaseMethod((database) => selectRecords(database, 'SELECT * FROM local_complete_histories')),

  setCompleteHistories: databaseMethod((database, histories: string) =>
    inOneCommit(database, async () => {
      for (const { conversationID, firstSeq, lastSeq } of JSON.parse(histories) as CompleteHistory[]) {
        await database.exec(
          sql`INSERT OR REPLACE INTO local_complete_histories
              VALUES (${conversationID}, ${Number(firstSeq)}, ${Number(lastSeq)})`,
        );
      }
    }),
  ),
};
