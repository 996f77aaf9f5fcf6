import ChatsPage from '@/chat/list/ChatsPage';
import type { RouteParams } from '@/mobile/shell/frame/pageContext';
import type { PagePattern } from '@/mobile/shell/frame/pagePaths';
import type { ScreenSource } from './LazyScreen';
import { lazyPage, loadedPage } from './lazyPage';
import { matchPath } from './routePatterns';

const contactsPage = lazyPage(() => import('@/contacts/ContactsPage'));
const minePage = lazyPage(() => import('@/settings/MinePage'));
const chatPage = lazyPage(() => import('@/chat/page/ChatPage'));
const searchPage = lazyPage(() => import('@/contacts/SearchPage'));
const contactsAddPage = lazyPage(() => import('@/contacts/ContactsAddPage'));
const profilePage = lazyPage(() => import('@/contacts/ProfilePage'));
const sendVerificationPage = lazyPage(() => import('@/contacts/SendVerificationPage'));
const chatInfoPage = lazyPage(() => import('@/chat/info/ChatInfoPage'));
const groupMembersPage = lazyPage(() => import('@/groups/GroupMembersPage'));
const pickerPage = lazyPage(() => import('@/components/picker/PickerPage'));
const momentsPage = lazyPage(() => import('@/moments/MomentsPage'));
const momentsComposePage = lazyPage(() => import('@/moments/MomentsComposePage'));
const walletPage = lazyPage(() => import('@/wallet/WalletPage'));
const settingsPage = lazyPage(() => import('@/settings/SettingsPage'));
const replyLanguagePages = () => import('@/aiops/reply/ReplyLanguagePage');

/** Where the code of every page is. */
const PAGES: Record<PagePattern, ScreenSource> = {
  '/chats': loadedPage(ChatsPage),
  '/contacts': contactsPage,
  '/me': minePage,
  '/chat/:conversationID': chatPage,
  '/chat/:conversationID/at/:clientMsgID': chatPage,
  '/sticker-manage': lazyPage(() => import('@/chat/stickers/StickerManagePage')),
  '/chat/:conversationID/info': chatInfoPage,
  '/chat/:conversationID/media/:kind': lazyPage(() => import('@/chat/info/ChatMediaPage')),
  '/security_setup': lazyPage(() => import('@/auth/SecuritySetupPage')),
  '/search': searchPage,
  '/picker/:requestID': pickerPage,
  '/contacts-add/:type': contactsAddPage,
  '/contacts-add/:type/:keyword': contactsAddPage,
  '/group-create': lazyPage(() => import('@/groups/GroupCreatePage')),
  '/group-profile/:groupID': lazyPage(() => import('@/groups/GroupProfilePage')),
  '/join-group/:token': lazyPage(() => import('@/groups/JoinGroupPage')),
  '/search/chat/:conversationID': searchPage,
  '/profile/:userID': profilePage,
  '/profile/:userID/group/:groupID': profilePage,
  '/profile/:userID/remark': lazyPage(() => import('@/contacts/SetRemarkPage')),
  '/moments': momentsPage,
  '/moments/notify': lazyPage(() => import('@/moments/MomentsNotifyPage')),
  '/moments/compose': momentsComposePage,
  '/moments/user/:userID': lazyPage(() => import('@/moments/MomentsUserPage')),
  '/contacts/blacklist': lazyPage(() => import('@/contacts/BlacklistPage')),
  '/contacts/friend-requests': lazyPage(() => import('@/contacts/FriendRequestsPage')),
  '/contacts/friend-requests/:userID': lazyPage(() => import('@/contacts/ProcessFriendRequestPage')),
  '/contacts/group-requests': lazyPage(() => import('@/groups/GroupRequestsPage')),
  '/contacts/group-requests/:groupID/:userID': lazyPage(() => import('@/groups/ProcessGroupRequestPage')),
  '/contacts/groups': lazyPage(() => import('@/groups/MyGroupsPage')),
  '/verify/friend/:userID': sendVerificationPage,
  '/verify/group/:groupID': sendVerificationPage,
  '/group/:groupID/announcement': lazyPage(() => import('@/groups/GroupAnnouncementPage')),
  '/group/:groupID/name': lazyPage(() => import('@/groups/GroupNamePage')),
  '/group/:groupID/my-nickname': lazyPage(() => import('@/groups/MyGroupNicknamePage')),
  '/group/:groupID/manage': lazyPage(() => import('@/groups/GroupManagePage')),
  '/group/:groupID/members': groupMembersPage,
  '/edit-profile': lazyPage(() => import('@/contacts/EditProfilePage')),
  '/diagnostic-log': lazyPage(() => import('@/settings/DiagnosticLogPage')),
  '/verification': lazyPage(
    () => import('@/auth/verification/VerificationPages'),
    (pages) => pages.VerificationPage,
  ),
  '/verification/apply': lazyPage(
    () => import('@/auth/verification/VerificationPages'),
    (pages) => pages.VerificationApplyPage,
  ),
  '/verification/letter': lazyPage(() => import('@/auth/verification/LetterPage')),
  '/diagnostic-log/records': lazyPage(() => import('@/settings/DiagRecordsPage')),
  '/stub/:name': lazyPage(() => import('@/ui/StubPage')),
  '/settings': settingsPage,
  '/settings/language': lazyPage(() => import('@/settings/SettingsLanguagePage')),
  '/settings/notifications': lazyPage(() => import('@/settings/SettingsNotificationsPage')),
  '/settings/password': lazyPage(() => import('@/settings/SettingsPasswordPage')),
  '/settings/devices': lazyPage(() => import('@/auth/SettingsDevicesPage')),
  '/settings/account-deletion': lazyPage(() => import('@/auth/SettingsAccountDeletionPage')),
  '/settings/about': lazyPage(() => import('@/settings/SettingsAboutPage')),
  '/legal/:kind': lazyPage(() => import('@/components/legal/LegalPage')),
  '/red-packet/:packetID': lazyPage(() => import('@/wallet/RedPacketDetailPage')),
  '/wallet': walletPage,
  '/wallet/bills': lazyPage(() => import('@/wallet/WalletBillsPage')),
  '/wallet/deposit': lazyPage(() => import('@/wallet/WalletDepositPage')),
  '/wallet/deposit/orders': lazyPage(() => import('@/wallet/DepositOrdersPage')),
  '/wallet/deposit/pay/:orderID': lazyPage(() => import('@/wallet/DepositPayPage')),
  '/wallet/withdraw': lazyPage(() => import('@/wallet/WalletWithdrawPage')),
  '/wallet/payout-accounts/:requestID': lazyPage(() => import('@/wallet/PayoutAccountsPage')),
  '/wallet/paypwd': lazyPage(() => import('@/wallet/PayPwdManagePage')),
  '/wallet/paypwd/flow/:requestID': lazyPage(() => import('@/wallet/PayPwdFlowPage')),
  '/ai-ops': lazyPage(() => import('@/aiops/AiOpsHomePage')),
  '/ai-ops/activity': lazyPage(() => import('@/aiops/AiActivityPage')),
  '/ai-ops/accounts': lazyPage(() => import('@/aiops/ZombieManagerPage')),
  '/ai-ops/accounts/:userID/edit': lazyPage(() => import('@/aiops/ZombieEditPage')),
  '/ai-ops/accounts/:userID/field/:field': lazyPage(() => import('@/aiops/ZombieFieldPage')),
  '/group/:groupID/pump-topic': lazyPage(() => import('@/aiops/PumpTopicPage')),
  '/ai-ops/reply': lazyPage(() => import('@/aiops/reply/AiReplyPage')),
  '/ai-ops/reply/purpose': lazyPage(() => import('@/aiops/reply/ReplyPurposePage')),
  '/ai-ops/reply/language': lazyPage(replyLanguagePages, (pages) => pages.ReplyLanguagePage),
  '/ai-ops/reply/persona': lazyPage(() => import('@/aiops/reply/ReplyPersonaPage')),
  '/ai-ops/reply/persona/detail': lazyPage(() => import('@/aiops/reply/ReplyPersonaDetailPage')),
  '/ai-ops/reply/persona/language': lazyPage(replyLanguagePages, (pages) => pages.ReplyCardLanguagePage),
  '/ai-ops/reply/field/:field': lazyPage(() => import('@/aiops/reply/ReplyFieldPage')),
  '/ai-ops/reply/scope/:mode': lazyPage(() => import('@/aiops/reply/ReplyScopePage')),
  '/forgot-password': lazyPage(() => import('@/auth/ForgotFromSettingsPage')),
};
const ROUTE_TABLE = Object.entries(PAGES);

export interface RouteMatch {
  page: ScreenSource;
  params: RouteParams;
}

/** The page that a path with or without a query leads to. */
export function matchRoute(path: string): RouteMatch | null {
  const match = matchPath(ROUTE_TABLE, path);
  return match && { page: match.target, params: match.params };
}

/** Before they are opened; a failure shows when one is. */
function preload(pages: ScreenSource[]): void {
  for (const page of pages) page.load().catch(() => {});
}

/** The pages that are opened most. */
export const preloadTabChunks = () => preload([chatPage, contactsPage, minePage]);

/** What a tap in those pages leads to: all of it comes in one script. */
export const preloadNextPages = () =>
  preload([
    chatInfoPage,
    profilePage,
    searchPage,
    momentsPage,
    walletPage,
    pickerPage,
    groupMembersPage,
    momentsComposePage,
    settingsPage,
  ]);
