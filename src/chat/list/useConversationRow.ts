/*
 * Turns a conversation record into what its row shows. The record supplies the basis, and hooks on
 * names, presence, drafts, membership and verification add what changes without it, so that the
 * row is drawn anew then. A chat that is gone takes another path at the end: its own text replaces
 * the preview and the tag is dropped.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import {
  conversationPreview,
  conversationTag,
  conversationTimeText,
  endsUnsent,
  isConversationMuted,
  resolveConversationTitle,
} from '@/conversations/conversationTexts';
import { useDraftVersion } from '@/conversations/draftSaver';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { latestMessageOf } from '@/im/latestMessage';
import type { ImConversation } from '@/im/types';
import { type ChatKind, chatKindOf } from '@/messages/chatKind';
import { peopleNamedIn } from '@/messages/summary';
import { chatGonePreviewKey, groupLeaveKindOf, useChatGoneStatus } from '@/store/chatGone';
import { useIsNamedByRecord } from '@/store/contactViews';
import { useDisplayName, useKnowing, useNamesVersion } from '@/store/displayNames';
import { DRAFT_TAG_KEYS, type DraftTag } from '@/store/draftText';
import { useUserView } from '@/store/entityViews';
import { useIsInGroup } from '@/store/useMembershipStore';
import { usePresence } from '@/store/useUserStatusStore';
import { useSelfUserID } from '@/store/useUserStore';
import { useVerified } from '@/store/useVerifiedStore';
import { useDayTurn } from '@/ui/useDayTurn';

/** What the row of a chat shows. */
export interface ConversationRowModel {
  kind: ChatKind;
  title: string;
  /** the coloured word before the preview */
  tag?: { kind: DraftTag; text: string };
  preview: string;
  time: string;
  avatar: { id: string; name: string; src?: string; isGroup: boolean; deleted: boolean };
  verified: boolean;
  online: boolean;
  unread: number;
  /** the latest message was not sent */
  failed: boolean;
  muted: boolean;
  pinned: boolean;
}

/** The line under the name, written anew when anything it speaks of has changed. */
function usePreview(conversation: ImConversation, draftVersion: number, language: string) {
  const { latestMsg, draftText, groupAtType } = conversation;
  // `names`, `isMember`, `draftVersion` and `language` are not passed to `conversationPreview`.
  // They stand among the dependencies so that a change in them makes the text anew although the
  // record is the same.
  const names = useNamesVersion();
  const isMember = useIsInGroup(conversation.groupID);
  useKnowing(
    useMemo(() => {
      // Built from `latestMsg` alone, so the list of people stays the same object while other
      // fields of the record change. Without a message it is empty.
      const message = latestMessageOf({ latestMsg });
      return message ? peopleNamedIn(message) : [];
    }, [latestMsg]),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what the preview is made of
  return useMemo(
    () => conversationPreview(conversation),
    [latestMsg, draftText, groupAtType, names, isMember, draftVersion, language],
  );
}

export function useConversationRow(conversation: ImConversation): ConversationRowModel {
  // A record without a count is treated as having nothing unread.
  const { conversationID, userID, groupID, latestMsg, unreadCount = 0 } = conversation;
  const { t, i18n } = useTranslation();
  const selfUserID = useSelfUserID();
  const kind = chatKindOf(conversation, selfUserID);
  // Set for a chat with one other person only. The hooks below must run in every render, so for
  // other kinds they are called with `undefined` instead of being skipped.
  const peerID = kind === 'single' ? userID : undefined;
  const goneStatus = useChatGoneStatus(conversation);
  const deleted = goneStatus === 'deletedAccount';
  const peer = useUserView(peerID);
  const peerName = useDisplayName(peerID);
  const isNamedByRecord = useIsNamedByRecord(peerID);
  // An official chat without a `userID` is checked under the official account's ID; a group gives
  // `undefined`.
  const verifiable = kind === 'official' ? userID || OFFICIAL_ACCOUNT_ID : peerID;
  const isVerified = useVerified(verifiable);
  // For a deleted account no presence is asked for.
  const { online } = usePresence(deleted ? undefined : peerID);
  const draftVersion = useDraftVersion(conversationID);
  const preview = usePreview(conversation, draftVersion, i18n.language);
  const failed = useMemo(() => endsUnsent({ latestMsg }), [latestMsg]);
  // The time text below is made at render time and depends on the day, so the row has to be drawn
  // again when the day changes.
  useDayTurn();

  // The live name is used once the person's view is there, unless the account is deleted or the
  // record is to name them. Otherwise the title comes from the record, as it does for groups,
  // where `peer` is not looked up.
  const isNamedByPeer = peer && !deleted && !isNamedByRecord;
  const title = isNamedByPeer ? peerName : resolveConversationTitle(conversation, selfUserID, deleted);
  // With a key the chat counts as gone: its text wins over the preview, and a draft tag would no
  // longer fit beside it. Without one, both come from the conversation.
  const goneKey = chatGonePreviewKey(goneStatus, groupLeaveKindOf(latestMsg, selfUserID));
  const tag = goneKey ? undefined : conversationTag(conversation);
  return {
    kind,
    title,
    tag: tag ? { kind: tag, text: t(DRAFT_TAG_KEYS[tag]) } : undefined,
    preview: goneKey ? t(goneKey) : preview,
    time: conversationTimeText(conversation),
    avatar: {
      id: userID || groupID,
      name: title,
      src: peer?.faceURL || conversation.faceURL,
      isGroup: kind === 'group',
      deleted,
    },
    verified: isVerified,
    online,
    unread: unreadCount,
    failed,
    muted: isConversationMuted(conversation),
    pinned: conversation.isPinned,
  };
}
