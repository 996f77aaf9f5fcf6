/*
 * Runs the actions of the chat information page that need a confirmation or a choice of people
 * first. Clearing, deleting, leaving and disbanding only describe their texts and request, and
 * hand them to one shared runner that asks, runs, reports and, where nothing is left to show, goes
 * back to the chats tab. Sending invitations takes its own path: a check of the group's settings,
 * the picker, the sending, and one toast for the outcome.
 */
import { openPicker } from '@/components/picker/pickerRegistry';
import { showRelationFailure } from '@/contacts/relationFailure';
import {
  clearConversationHistory,
  deleteConversation,
  deleteConversationConfirmTexts,
} from '@/conversations/conversationActions';
import { tMobile } from '@/i18n/i18n';
import type { ImConversation } from '@/im/types';
import { noteTopPage, switchTab, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { disbandGroup, leaveGroup } from '@/store/groupOperations';
import { isVerificationRequired } from '@/store/groupSettings';
import { useContactStore } from '@/store/useContactStore';
import { showConfirm, showToast } from '@/ui/feedback';
import { type InviteTarget, sendGroupInviteCards } from './groupInviteCard';

interface ConfirmedAction {
  title: string;
  content: string;
  okText: string;
  run: () => Promise<unknown>;
  /**
   * Translation key of the success toast; without one, success is silent.
   */
  successKey?: string;
  /** afterwards there is nothing left to show here */
  returns?: boolean;
}

/**
 * Calls switchTab for the open tab even when that is already chats, so there is one call from
 * chats and two, in this order, from another tab.
 */
function returnToChatsTab(): void {
  const { tab } = useNavStore.getState();
  switchTab(tab);
  if (tab !== 'chats') switchTab('chats');
}

/**
 * Resolves quietly when the user declines. The three control fields are split off, so `texts`
 * holds just the wording for the dialog.
 */
async function runConfirmedAction({ run, successKey, returns, ...texts }: ConfirmedAction): Promise<void> {
  if (!(await showConfirm({ ...texts, danger: true, dismissible: false }))) return;
  // Taken after the dialog and before the request, so that a user who has moved to another page
  // while the request was pending is not pulled away to the chats tab.
  const isStillOnTop = noteTopPage();
  try {
    // A rejection skips both the success toast and the return, so the user stays on the page after
    // a failure.
    await run();
    if (successKey) showToast(tMobile(successKey), 'success');
    if (returns && isStillOnTop()) returnToChatsTab();
  } catch (error) {
    // The dialog's title is used again to say which action failed. The error ends here, so callers
    // do not see it.
    showRelationFailure(texts.title, error);
  }
}

export const clearHistory = (conversation: ImConversation): Promise<void> =>
  runConfirmedAction({
    title: tMobile('uirClearHistoryTitle'),
    content: tMobile('uirClearHistoryConfirm'),
    okText: tMobile('uirClearHistoryButton'),
    run: () => clearConversationHistory(conversation),
    successKey: 'uirHistoryCleared',
  });

/** `gone`: a group that the user no longer belongs to. */
export const deleteChat = (conversation: ImConversation, gone: boolean): Promise<void> =>
  runConfirmedAction({
    ...deleteConversationConfirmTexts(conversation, { gone }),
    // With `gone` set, successKey is undefined and the chat disappears without a toast; the return
    // to the chats tab happens either way.
    run: () => deleteConversation(conversation),
    successKey: gone ? undefined : 'uirConversationDeleted',
    returns: true,
  });

export const confirmLeaveGroup = (groupID: string): Promise<void> =>
  runConfirmedAction({
    title: tMobile('exitGroup'),
    content: tMobile('quitGroupHint'),
    okText: tMobile('exitGroup'),
    run: () => leaveGroup(groupID),
    returns: true,
  });

export const confirmDisbandGroup = (groupID: string): Promise<void> =>
  runConfirmedAction({
    title: tMobile('dismissGroup'),
    content: tMobile('dismissGroupHint'),
    okText: tMobile('dismissGroup'),
    run: () => disbandGroup(groupID),
    returns: true,
  });

/**
 * Its keys must match the outcomes of sendGroupInviteCards, because the outcome indexes this table
 * directly.
 */
const INVITE_OUTCOMES = {
  sent: { textKey: 'uirGroupInviteCardSent', kind: 'success' },
  noPermission: { textKey: 'uirGroupInviteCardNoPermission', kind: 'error' },
  failed: { textKey: 'networkNotStable', kind: 'error' },
} as const;

/** Sends the group's invitation card to the people and groups that the user chooses. */
export async function sendInviteCards(groupID: string, groupName: string): Promise<void> {
  // The group may be absent from the contact store; the check below then receives undefined.
  const group = useContactStore.getState().groupList.find((item) => item.groupID === groupID);
  if (isVerificationRequired(group?.needVerification)) {
    showToast(tMobile('uirGroupInviteCardJoinOff'), 'error');
    return;
  }
  const summary = tMobile('uirGroupInviteCardSummary');
  // A nullish answer from the picker counts as an empty choice, and both end here without a toast.
  const picked = (await openPicker({ scene: 'groupInvite', confirmDigest: summary + groupName })) ?? [];
  if (picked.length === 0) return;
  // Entries of kind "group" become group targets; whatever other kind is picked is addressed as a
  // user.
  const targets = picked.map(({ id, kind }): InviteTarget => (kind === 'group' ? { groupID: id } : { userID: id }));
  // A rejection is turned into the "failed" outcome, so the lookup below has a key in this case
  // too.
  const outcome = await sendGroupInviteCards(groupID, targets, summary).catch((error) => {
    console.warn('[chat info] sending invitations failed', error);
    return 'failed' as const;
  });
  const { textKey, kind } = INVITE_OUTCOMES[outcome];
  showToast(tMobile(textKey), kind);
}
