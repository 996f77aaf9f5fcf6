import { lazy, Suspense, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useConversationByID } from '@/conversations/conversationId';
import { conversationKind } from '@/conversations/conversationTexts';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImConversation } from '@/im/types';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useRetryOnReconnect } from '@/store/contactViews';
import { type SelfGroupRole, useSelfGroupRole } from '@/store/selfGroupRole';
import { useCapabilities } from '@/store/useCapabilities';
import { refreshSelfGroupRole } from '@/store/useMembershipStore';
import { AsyncView } from '@/ui/AsyncView';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { ContentSection, DangerSection, MineSection } from './ChatInfoRows';
import type { ChatInfoPartProps } from './chatInfoPart';
import { CHAT_INFO_SECTIONS, hasVisibleRow, visibleSections } from './chatInfoSections';
import { GroupFactsSection } from './GroupFactsSection';
import { GroupMembersSection } from './GroupMembersSection';
import { PersonSection } from './PersonSection';

const ROLE_TIMEOUT_MS = 8000;

/** Few people have it: its code comes when it is needed. */
const GroupPumpSection = lazy(async () => ({
  default: (await import('@/aiops/GroupPumpSection')).GroupPumpSection,
}));

/** Whether it has taken too long to find out what the user may do, and how to begin anew. */
function useRoleTimeout(isWaiting: boolean): [isLate: boolean, restart: () => void] {
  const [isLate, setIsLate] = useState(false);
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt has the whole time
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => setIsLate(true), ROLE_TIMEOUT_MS);
    return () => {
      clearTimeout(timer);
      setIsLate(false);
    };
  }, [isWaiting, attempt]);
  return [isLate, () => setAttempt((count) => count + 1)];
}

function ChatInfoSkeleton() {
  return (
    <div className="vq-page__pad">
      <ListSection>
        <SkeletonList variant="conversation" count={1} />
      </ListSection>
      {['facts', 'content', 'switches'].map((card) => (
        <ListSection key={card}>
          <SkeletonList variant="setting" count={2} />
        </ListSection>
      ))}
    </div>
  );
}

function ChatInfo({ conversation, role }: { conversation: ImConversation; role: SelfGroupRole }) {
  const { canAiOps } = useCapabilities();
  const kind = conversationKind(conversation);
  const tableRole = role === 'unknown' ? 'member' : role;
  const sections = useMemo(
    () => visibleSections(CHAT_INFO_SECTIONS, { kind, role: tableRole, isOperator: canAiOps }),
    [kind, tableRole, canAiOps],
  );
  const shared: ChatInfoPartProps = { conversation, sections, role };
  return (
    <div className="vq-page__pad">
      {hasVisibleRow(sections, 'personCard') && <PersonSection {...shared} />}
      {hasVisibleRow(sections, 'memberGrid') && <GroupMembersSection {...shared} />}
      {hasVisibleRow(sections, 'groupProfile') && <GroupFactsSection {...shared} />}
      {hasVisibleRow(sections, 'pump') && (
        <Suspense>
          <GroupPumpSection groupID={conversation.groupID} />
        </Suspense>
      )}
      <ContentSection {...shared} />
      {sections.some(({ id }) => id === 'mine') && <MineSection {...shared} />}
      <DangerSection {...shared} />
    </div>
  );
}

/** All about one chat: who is here, what was shared, what the user may do. */
export default function ChatInfoPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { conversationID } = useRouteParams();
  const { conversation, failed, retry } = useConversationByID(conversationID);
  const groupID = conversationKind(conversation) === 'group' ? conversation?.groupID : undefined;
  const role = useSelfGroupRole(groupID);
  const isRoleMissing = groupID !== undefined && role === 'unknown';
  const [isRoleLate, restartRoleTimeout] = useRoleTimeout(isRoleMissing);
  const hasFailed = failed || isRoleLate;

  const retryAll = () => {
    retry();
    restartRoleTimeout();
    if (groupID) void refreshSelfGroupRole(groupID);
  };
  useRetryOnReconnect(hasFailed, retryAll);

  return (
    <>
      <TopBar back title={t('uirChatInfo')} />
      <AsyncView
        fill
        slot="chat-info"
        status={hasFailed ? 'error' : !conversation || isRoleMissing ? 'loading' : 'data'}
        skeleton={<ChatInfoSkeleton />}
        errorTitleKey="uirChatInfoLoadFailed"
        errorDescriptionKey="networkNotStable"
        onRetry={retryAll}
      >
        <main className="vq-scroll" data-testid="chat-info-body">
          {conversation && <ChatInfo conversation={conversation} role={role} />}
        </main>
      </AsyncView>
    </>
  );
}
