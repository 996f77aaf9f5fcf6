import { reconcileDraftsOnColdStart } from '@/store/draftSync';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';

/** Starts filling the stores of a new session; each store reports its own progress and failures. */
export function loadPostLoginData(): void {
  const contacts = useContactStore.getState();
  void useConversationStore.getState().getConversationListByReq();
  void useUserStore.getState().getSelfInfoByReq();
  void contacts.getBlackListByReq();
  void contacts.reloadFriendApplications();
  void contacts.reloadGroupApplications();
  void reconcileDraftsOnColdStart();
}
