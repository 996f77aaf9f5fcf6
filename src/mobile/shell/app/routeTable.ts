import { NO_ROUTE_PARAMS, type RouteParams } from '@/mobile/shell/frame/pageContext';

/** Every page of the signed-in app: pattern and page. The first match counts. */
const ROUTE_TABLE = [
  ['/chats', 'ChatsPage'],
  ['/contacts', 'ContactsPage'],
  ['/me', 'MinePage'],
  ['/chat/:conversationID', 'ChatPage'],
  ['/chat/:conversationID/at/:clientMsgID', 'ChatPage'],
  ['/chat/:conversationID/info', 'ChatInfoPage'],
  ['/chat/:conversationID/media/:kind', 'ChatMediaPage'],
  ['/red-packet/:packetID', 'RedPacketDetailPage'],
  ['/sticker-manage', 'StickerManagePage'],
  ['/security_setup', 'SecuritySetupPage'],
  ['/search', 'SearchPage'],
  ['/picker/:requestID', 'PickerPage'],
  ['/contacts-add/:type', 'ContactsAddPage'],
  ['/contacts-add/:type/:keyword', 'ContactsAddPage'],
  ['/group-create', 'GroupCreatePage'],
  ['/group-profile/:groupID', 'GroupProfilePage'],
  ['/join-group/:token', 'JoinGroupPage'],
  ['/search/chat/:conversationID', 'SearchPage'],
  ['/profile/:userID', 'ProfilePage'],
  ['/profile/:userID/group/:groupID', 'ProfilePage'],
  ['/profile/:userID/remark', 'SetRemarkPage'],
  ['/moments', 'MomentsPage'],
  ['/moments/notify', 'MomentsNotifyPage'],
  ['/moments/compose', 'MomentsComposePage'],
  ['/moments/user/:userID', 'MomentsUserPage'],
  ['/contacts/blacklist', 'BlacklistPage'],
  ['/contacts/friend-requests', 'FriendRequestsPage'],
  ['/contacts/friend-requests/:userID', 'ProcessFriendRequestPage'],
  ['/contacts/group-requests', 'GroupRequestsPage'],
  ['/contacts/group-requests/:groupID/:userID', 'ProcessGroupRequestPage'],
  ['/contacts/groups', 'MyGroupsPage'],
  ['/verify/friend/:userID', 'SendVerificationPage'],
  ['/verify/group/:groupID', 'SendVerificationPage'],
  ['/group/:groupID/announcement', 'GroupAnnouncementPage'],
  ['/group/:groupID/name', 'GroupNamePage'],
  ['/group/:groupID/my-nickname', 'MyGroupNicknamePage'],
  ['/group/:groupID/manage', 'GroupManagePage'],
  ['/group/:groupID/members', 'GroupMembersPage'],
  ['/group/:groupID/pump-topic', 'PumpTopicPage'],
  ['/edit-profile', 'EditProfilePage'],
  ['/diagnostic-log', 'DiagnosticLogPage'],
  ['/verification', 'VerificationPage'],
  ['/verification/apply', 'VerificationApplyPage'],
  ['/verification/letter', 'LetterPage'],
  ['/diagnostic-log/records', 'DiagRecordsPage'],
  ['/stub/:name', 'StubPage'],
  ['/settings', 'SettingsPage'],
  ['/settings/language', 'SettingsLanguagePage'],
  ['/settings/notifications', 'SettingsNotificationsPage'],
  ['/settings/password', 'SettingsPasswordPage'],
  ['/settings/devices', 'SettingsDevicesPage'],
  ['/settings/about', 'SettingsAboutPage'],
  ['/legal/:kind', 'LegalPage'],
  ['/forgot-password', 'ForgotFromSettingsPage'],
  ['/settings/account-deletion', 'SettingsAccountDeletionPage'],
  ['/wallet', 'WalletPage'],
  ['/wallet/bills', 'WalletBillsPage'],
  ['/wallet/deposit', 'WalletDepositPage'],
  ['/wallet/deposit/orders', 'DepositOrdersPage'],
  ['/wallet/deposit/pay/:orderID', 'DepositPayPage'],
  ['/wallet/withdraw', 'WalletWithdrawPage'],
  ['/wallet/payout-accounts/:requestID', 'PayoutAccountsPage'],
  ['/wallet/paypwd', 'PayPwdManagePage'],
  ['/wallet/paypwd/flow/:requestID', 'PayPwdFlowPage'],
  ['/ai-ops', 'AiOpsHomePage'],
  ['/ai-ops/activity', 'AiActivityPage'],
  ['/ai-ops/reply', 'AiReplyPage'],
  ['/ai-ops/reply/purpose', 'ReplyPurposePage'],
  ['/ai-ops/reply/persona', 'ReplyPersonaPage'],
  ['/ai-ops/reply/persona/detail', 'ReplyPersonaDetailPage'],
  ['/ai-ops/reply/persona/language', 'ReplyCardLanguagePage'],
  ['/ai-ops/reply/language', 'ReplyLanguagePage'],
  ['/ai-ops/reply/field/:field', 'ReplyFieldPage'],
  ['/ai-ops/reply/scope/:mode', 'ReplyScopePage'],
  ['/ai-ops/accounts', 'ZombieManagerPage'],
  ['/ai-ops/accounts/:userID/edit', 'ZombieEditPage'],
  ['/ai-ops/accounts/:userID/field/:field', 'ZombieFieldPage'],
] as const satisfies readonly (readonly [pattern: string, page: string])[];

type PageName = (typeof ROUTE_TABLE)[number][1];

export interface RouteMatch {
  page: PageName;
  params: RouteParams;
}

/** A path that was written by hand may hold a "%" that encodes nothing. */
function decodeSegment(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

function matchPattern(pattern: string, segments: string[]): RouteParams | null {
  const parts = pattern.split('/');
  if (parts.length !== segments.length) return null;
  const params: Record<string, string> = {};
  for (const [index, part] of parts.entries()) {
    const segment = segments[index] ?? '';
    if (part.startsWith(':') && segment) params[part.slice(1)] = decodeSegment(segment);
    else if (part !== segment) return null;
  }
  return { ...NO_ROUTE_PARAMS, ...params };
}

/** The page that a path with or without a query leads to. */
export function matchRoute(path: string): RouteMatch | null {
  const segments = (path.split('?', 1)[0] ?? '').split('/');
  for (const [pattern, page] of ROUTE_TABLE) {
    const params = matchPattern(pattern, segments);
    if (params) return { page, params };
  }
  return null;
}
