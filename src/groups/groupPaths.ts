type GroupPage = 'members' | 'manage' | 'name' | 'announcement' | 'my-nickname';

export const groupPagePath = (groupID: string, page: GroupPage): string =>
  `/group/${encodeURIComponent(groupID)}/${page}`;
