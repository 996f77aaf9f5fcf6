import { BookUser, CircleUserRound, type LucideIcon, MessageCircle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useChatsUnreadTotal } from '@/conversations/conversationList';
import { MOBILE_NS } from '@/i18n/i18n';
import { type NavTab, switchTab, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { useMomentsHasNew } from '@/moments/momentsBadge';
import { TabChatFilledIcon, TabContactsFilledIcon, TabMeFilledIcon } from '@/ui/Icons';
import { UnreadBadge } from '@/ui/UnreadBadge';
import { UnreadDot } from '@/ui/UnreadDot';
import './tabBar.css';

interface TabItem {
  tab: NavTab;
  labelKey: string;
  Icon: LucideIcon;
  FilledIcon: LucideIcon;
  count?: number;
  dot?: boolean;
  /** what the badge or dot says to a screen reader */
  state?: string;
}

function TabBar({ items }: { items: TabItem[] }) {
  const { t } = useTranslation(MOBILE_NS);
  const current = useNavStore(({ tab }) => tab);
  return (
    // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the tabs are how one moves about in the app
    <nav className="vq-tabbar" role="tablist" data-vq-role="tabbar" data-center-exclude>
      {items.map(({ tab, labelKey, Icon, FilledIcon, count = 0, dot, state }) => {
        const selected = tab === current;
        const TabIcon = selected ? FilledIcon : Icon;
        const label = t(labelKey);
        return (
          <button
            key={tab}
            type="button"
            role="tab"
            className="vq-tabbar__item"
            aria-selected={selected}
            aria-label={state && t('shell.tabA11y', { label, state })}
            data-tab={tab}
            data-testid={`tab-${tab}`}
            onClick={() => switchTab(tab)}
          >
            <span className="vq-tabbar__pill">
              <span className="vq-tabbar__icon">
                <TabIcon className="vq-icon" aria-hidden />
                {count > 0 ? <UnreadBadge count={count} /> : dot && <UnreadDot ring />}
              </span>
              <span className="vq-tabbar__label">{label}</span>
            </span>
          </button>
        );
      })}
    </nav>
  );
}

export function MainTabBar() {
  const { t } = useTranslation(MOBILE_NS);
  const unread = useChatsUnreadTotal();
  const hasNewMoments = useMomentsHasNew();
  return (
    <TabBar
      items={[
        {
          tab: 'chats',
          labelKey: 'home',
          Icon: MessageCircle,
          FilledIcon: TabChatFilledIcon,
          count: unread,
          state: unread > 0 ? t('uirTabUnreadSemantics', { v1: unread > 99 ? '99+' : unread }) : undefined,
        },
        { tab: 'contacts', labelKey: 'contacts', Icon: BookUser, FilledIcon: TabContactsFilledIcon },
        {
          tab: 'me',
          labelKey: 'mine',
          Icon: CircleUserRound,
          FilledIcon: TabMeFilledIcon,
          dot: hasNewMoments,
          state: hasNewMoments ? t('uirMomentsNewSemantics') : undefined,
        },
      ]}
    />
  );
}
