import { pushPage } from '@/mobile/shell/frame/useNavStore';

interface ProfileOptions {
  /** the group in which the person was met */
  groupID?: string;
}

/** The one way to somebody's profile. */
export function openProfile(userID: string, { groupID }: ProfileOptions = {}): void {
  if (!userID) return;
  const path = `/profile/${encodeURIComponent(userID)}` as const;
  pushPage(groupID ? `${path}/group/${encodeURIComponent(groupID)}` : path);
}
