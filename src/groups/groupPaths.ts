type GroupPage = 'members' | 'manage' | 'name' | 'announcement' | 'my-nickname' | 'pump-topic';

export const groupPagePath = (groupID: string, page: GroupPage) =>
  `/group/${encodeURIComponent(groupID)}/${page}` as const;
