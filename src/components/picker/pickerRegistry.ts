import { popPage, pushPage } from '@/mobile/shell/frame/useNavStore';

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
  /** ignored where chats are picked: there it is always the same */
  limit?: number;
}

interface PendingRequest {
  request: PickerRequest;
  settled: boolean;
  settle: (items: PickerItem[] | null) => void;
}

const pending = new Map<string, PendingRequest>();
let lastNumber = 0;

/** Lets the user choose; null when they leave without choosing. */
export function openPicker(request: PickerRequest): Promise<PickerItem[] | null> {
  lastNumber += 1;
  const id = `p${lastNumber}`;
  return new Promise((settle) => {
    pending.set(id, { request, settled: false, settle });
    pushPage(`/picker/${id}`);
  });
}

export const getPickerRequest = (id: string): PickerRequest | undefined => pending.get(id)?.request;

/** Answers a request, once, and closes its page. */
export function resolvePickerRequest(id: string, items: PickerItem[]): void {
  const found = pending.get(id);
  if (!found || found.settled) return;
  found.settled = true;
  found.settle(items);
  popPage();
}

/** The page of a request is gone. */
export function cancelPickerRequest(id: string): void {
  const found = pending.get(id);
  if (found && !found.settled) found.settle(null);
  pending.delete(id);
}
