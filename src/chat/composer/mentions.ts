export interface Mention {
  userID: string;
  /** stands in the text after the "@" */
  name: string;
}

/**
 * Whom the unsent text of each chat mentions. They outlive the composer as the draft does: a name alone does not say
 * who is meant.
 */
const picked = new Map<string, readonly Mention[]>();

export const mentionsOf = (conversationID: string): readonly Mention[] => picked.get(conversationID) ?? [];

export function addMentions(conversationID: string, mentions: readonly Mention[]): void {
  if (mentions.length > 0) picked.set(conversationID, [...mentionsOf(conversationID), ...mentions]);
}

/** For a text that was sent or emptied. */
export const forgetMentions = (conversationID: string): void => void picked.delete(conversationID);
