import { createPageRequests } from '@/mobile/shell/frame/pageRequests';

export type PickerScene =
  'createGroup' | 'addMember' | 'card' | 'forward' | 'silentForward' | 'groupInvite' | 'removeMember';

/** What can be picked: a person, a group, or the chat with oneself. */
export interface PickerItem {
  /** user or group ID; the user's own for the saved messages */
  id: string;
  kind: 'user' | 'group' | 'saved';
  name: string;
  faceURL?: string;
  /** the texts that a search looks in */
  match: readonly string[];
  /** at the end of the row, such as "Group admin" */
  badge?: string;
}

export interface PickerRequest {
  scene: PickerScene;
  /** the group whose members are added or removed */
  groupID?: string;
  /** picked from the start */
  initialIDs?: readonly string[];
  /** shows what is picked as soon as it is known */
  openSelected?: boolean;
  /** shown as picked, but neither changeable nor part of the result */
  lockedIDs?: readonly string[];
  /** friends who are not offered */
  excludeIDs?: readonly string[];
  /** what is sent: the person is asked before it goes out */
  confirmDigest?: string;
  /** the chat that a picked person's card goes to; without it, a card goes to whoever is picked */
  cardReceiver?: string;
  /** ignored where chats are picked: there it is always the same */
  limit?: number;
}

const requests = createPageRequests<PickerRequest, PickerItem[]>('p', '/picker');

/** Lets the user choose; null when they leave without choosing. */
export const openPicker = requests.ask;
export const getPickerRequest = requests.find;
/** Answers a request, once, and closes its page. */
export const resolvePickerRequest = requests.answer;
/** The page of a request is gone. */
export const cancelPickerRequest = requests.drop;
