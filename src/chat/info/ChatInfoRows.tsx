import { Ban, BellOff, Pin, Search } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { blockUser, unblockUser } from '@/contacts/relationOps';
import { useBlackListReady } from '@/contacts/relationViews';
import { setConversationMuted, setConversationPinned } from '@/conversations/conversationActions';
import { isConversationMuted } from '@/conversations/conversationTexts';
import { MOBILE_NS } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useChatGoneStatus } from '@/store/chatGone';
import { useIsBlocked } from '@/store/contactViews';
import { useGroupSettings } from '@/store/groupSettings';
import { useGroupRoleFlags } from '@/store/useCapabilities';
import { EntryRow } from '@/ui/EntryRow';
import { showToast } from '@/ui/feedback';
import { ListSection } from '@/ui/ListSection';
import { SwitchRow } from '@/ui/SwitchRow';
import { clearHistory, confirmDisbandGroup, confirmLeaveGroup, deleteChat } from './chatInfoActions';
import type { ChatInfoPartProps } from './chatInfoPart';
import { hasVisibleRow } from './chatInfoSections';
import { MediaKindChips } from './MediaKindChips';

/** Ways to what was written and sent. */
export function ContentSection({ conversation: { conversationID } }: ChatInfoPartProps) {
  const { t } = useTranslation(MOBILE_NS);
  const id = encodeURIComponent(conversationID);
  return (
    <ListSection>
      <EntryRow
        icon={<Search className="vq-icon" />}
        label={t('uirSearchInChat')}
        onClick={() => pushPage(`/search/chat/${id}`)}
      />
      <MediaKindChips onOpen={(kind) => pushPage(`/chat/${id}/media/${kind}`)} />
    </ListSection>
  );
}

interface ChatSwitchProps {
  icon: ReactNode;
  label: string;
  value: boolean;
  onChange: (isOn: boolean) => Promise<void>;
  disabled?: boolean;
}

/** Goes on showing what the user has set until the chat's record says the same. */
function ChatSwitch({ value, onChange, ...props }: ChatSwitchProps) {
  const [own, setOwn] = useState<boolean>();
  if (own === value) setOwn(undefined);
  const change = async (isOn: boolean) => {
    await onChange(isOn);
    setOwn(isOn);
  };
  return <SwitchRow value={own ?? value} onChange={change} {...props} />;
}

function BlockSwitch({ userID }: { userID: string }) {
  const { t } = useTranslation(MOBILE_NS);
  const isReady = useBlackListReady();
  return (
    <ChatSwitch
      icon={<Ban className="vq-icon" />}
      label={t('addToBlacklist')}
      value={useIsBlocked(userID)}
      disabled={!isReady}
      onChange={(isOn) => (isOn ? blockUser(userID) : unblockUser(userID))}
    />
  );
}

/** How this user wants to have the chat. */
export function MineSection({ conversation, sections }: ChatInfoPartProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { conversationID, isPinned, userID } = conversation;
  const isAccountGone = useChatGoneStatus(conversation) === 'deletedAccount';
  return (
    <ListSection>
      <ChatSwitch
        icon={<BellOff className="vq-icon" />}
        label={t('messageNotDisturb')}
        value={isConversationMuted(conversation)}
        onChange={(isOn) => setConversationMuted(conversationID, isOn)}
      />
      {hasVisibleRow(sections, 'pinChat') && (
        <ChatSwitch
          icon={<Pin className="vq-icon" />}
          label={t('topChat')}
          value={isPinned}
          onChange={(isOn) => setConversationPinned(conversationID, isOn)}
        />
      )}
      {hasVisibleRow(sections, 'block') && userID && !isAccountGone && <BlockSwitch userID={userID} />}
    </ListSection>
  );
}

function LeaveRow({ conversation: { groupID }, role, start, busy }: ChatInfoPartProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { settings } = useGroupSettings(groupID);
  const isBlocked = role === 'member' && settings?.noQuit === true;
  const leave = () => {
    if (isBlocked) showToast(t('noQuitGroupHint'), 'error');
    else start(() => confirmLeaveGroup(groupID));
  };
  return (
    <EntryRow
      testId="chat-info-leave"
      label={t('exitGroup')}
      destructive
      dim={isBlocked || busy}
      chevron={false}
      onClick={leave}
    />
  );
}

/** What cannot be taken back. */
export function DangerSection(props: ChatInfoPartProps) {
  const { conversation, sections, role, start, busy } = props;
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = conversation;
  const { groupOwner } = useGroupRoleFlags(groupID);
  const row = { destructive: true, chevron: false, dim: busy };
  return (
    <ListSection inset="text">
      <EntryRow {...row} label={t('clearChatHistory')} onClick={() => start(() => clearHistory(conversation))} />
      <EntryRow
        {...row}
        label={t('uirDeleteConversation')}
        onClick={() => start(() => deleteChat(conversation, role === 'left'))}
      />
      {hasVisibleRow(sections, 'leave') && <LeaveRow {...props} />}
      {hasVisibleRow(sections, 'disband') && groupOwner && (
        <EntryRow {...row} label={t('dismissGroup')} onClick={() => start(() => confirmDisbandGroup(groupID))} />
      )}
    </ListSection>
  );
}
