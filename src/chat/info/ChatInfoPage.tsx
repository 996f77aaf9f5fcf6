import { lazy, Suspense, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useHasLasted } from '@/base/useHasLasted';
import { useConversationByID } from '@/conversations/conversationId';
import { conversationKind } from '@/conversations/conversationTexts';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImConversation } from '@/im/types';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { type SelfGroupRole, useSelfGroupRole } from '@/store/selfGroupRole';
import { useCapabilities } from '@/store/useCapabilities';
import { refreshSelfGroupRole } from '@/store/useMembershipStore';
import { AsyncView } from '@/ui/AsyncView';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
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
  const { busy, run } = useExclusive();
  const shared: ChatInfoPartProps = { conversation, sections, role, start: (action) => void run(action), busy };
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
  const [attempt, setAttempt] = useState(0);
  const isRoleLate = useHasLasted(isRoleMissing, ROLE_TIMEOUT_MS, attempt);
  const hasFailed = failed || isRoleLate;

  const retryAll = () => {
    retry();
    setAttempt(attempt + 1);
    if (groupID) void refreshSelfGroupRole(groupID);
  };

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
