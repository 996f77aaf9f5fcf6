/** IDs of users and groups hold no "_", so the ID of a conversation can be taken apart. */
export const pairConversationID = (a: string, b: string) => (a < b ? `si_${a}_${b}` : `si_${b}_${a}`);

export const groupConversationID = (groupID: string) => `sg_${groupID}`;
