/*
 * Holds the texts of each scene and tells from the same table whether a scene picks chats. Friend
 * scenes copy a shared set and add their own title. Chat scenes all point to one shared object,
 * and being that very object is what marks them.
 */
import type { PickerScene } from './pickerRegistry';

interface SceneLook {
  titleKey: string;
  searchKey: string;
  noMatchKey: string;
  confirmKey: string;
  countKey: string;
  /** when there is nobody to pick; "no contacts" when absent */
  emptyTitleKey?: string;
}

const FRIENDS: Omit<SceneLook, 'titleKey'> = {
  searchKey: 'uirPickerSearchHint',
  noMatchKey: 'uirPickerNoMatch',
  confirmKey: 'uirPickerConfirmDone',
  countKey: 'uirPickerSelectedCount',
};

/**
 * Has to be used as it is: a scene with a spread copy would show the same texts, but `picksChats`
 * compares identity and would answer false for it.
 */
const CHATS: SceneLook = {
  titleKey: 'uirPickerTitleForward',
  searchKey: 'uirPickerSearchHintChats',
  noMatchKey: 'uirPickerNoMatchChats',
  confirmKey: 'uirPickerConfirmSend',
  countKey: 'uirPickerSelectedItemsCount',
};

/** The texts of every scene. */
export const PICKER_SCENES: Record<PickerScene, SceneLook> = {
  createGroup: { ...FRIENDS, titleKey: 'uirPickerTitleSelectFriends' },
  addMember: { ...FRIENDS, titleKey: 'uirPickerTitleAddMembers' },
  card: { ...FRIENDS, titleKey: 'uirPickerTitleSendCard' },
  forward: CHATS,
  silentForward: CHATS,
  groupInvite: CHATS,
  removeMember: {
    titleKey: 'uirPickerTitleRemoveMembers',
    searchKey: 'uirPickerSearchHintMembers',
    noMatchKey: 'noMatchingMembers',
    emptyTitleKey: 'uirGroupMembersEmpty',
    confirmKey: 'uirPickerConfirmRemove',
    countKey: 'uirPickerSelectedCount',
  },
};

/** Chats are picked to send something to them. */
export const picksChats = (scene: PickerScene): boolean => PICKER_SCENES[scene] === CHATS;
