import { pushPage } from '@/mobile/shell/frame/useNavStore';

interface ProfileOptions {
  /** the group in which the person was met */
  groupID?: string;
}

export const profilePath = (userID: string, { groupID }: ProfileOptions = {}): string =>
  `/profile/${encodeURIComponent(userID)}${groupID ? `/group/${encodeURIComponent(groupID)}` : ''}`;

/** The one way to somebody's profile. */
export function openProfile(userID: string, options?: ProfileOptions): void {
  if (userID) pushPage(profilePath(userID, options));
}
