/** The path of every page of the signed-in app; `:name` stands for one part. The route table leads each to its page. */
export type PagePattern =
  | '/chats'
  | '/contacts'
  | '/me'
  | '/chat/:conversationID'
  | '/chat/:conversationID/at/:clientMsgID'
  | '/sticker-manage'
  | '/chat/:conversationID/info'
  | '/chat/:conversationID/media/:kind'
  | '/security_setup'
  | '/search'
  | '/picker/:requestID'
  | '/contacts-add/:type'
  | '/contacts-add/:type/:keyword'
  | '/group-create'
  | '/group-profile/:groupID'
  | '/join-group/:token'
  | '/search/chat/:conversationID'
  | '/profile/:userID'
  | '/profile/:userID/group/:groupID'
  | '/profile/:userID/remark'
  | '/moments'
  | '/moments/notify'
  | '/moments/compose'
  | '/moments/user/:userID'
  | '/contacts/blacklist'
  | '/contacts/friend-requests'
  | '/contacts/friend-requests/:userID'
  | '/contacts/group-requests'
  | '/contacts/group-requests/:groupID/:userID'
  | '/contacts/groups'
  | '/verify/friend/:userID'
  | '/verify/group/:groupID'
  | '/group/:groupID/announcement'
  | '/group/:groupID/name'
  | '/group/:groupID/my-nickname'
  | '/group/:groupID/manage'
  | '/group/:groupID/members'
  | '/edit-profile'
  | '/diagnostic-log'
  | '/verification'
  | '/verification/apply'
  | '/verification/letter'
  | '/diagnostic-log/records'
  | '/stub/:name'
  | '/settings'
  | '/settings/language'
  | '/settings/notifications'
  | '/settings/password'
  | '/settings/devices'
  | '/settings/account-deletion'
  | '/settings/about'
  | '/legal/:kind'
  | '/red-packet/:packetID'
  | '/wallet'
  | '/wallet/bills'
  | '/wallet/deposit'
  | '/wallet/deposit/orders'
  | '/wallet/deposit/pay/:orderID'
  | '/wallet/withdraw'
  | '/wallet/payout-accounts/:requestID'
  | '/wallet/paypwd'
  | '/wallet/paypwd/flow/:requestID'
  | '/ai-ops'
  | '/ai-ops/activity'
  | '/ai-ops/accounts'
  | '/ai-ops/accounts/:userID/edit'
  | '/ai-ops/accounts/:userID/field/:field'
  | '/group/:groupID/pump-topic'
  | '/ai-ops/reply'
  | '/ai-ops/reply/purpose'
  | '/ai-ops/reply/language'
  | '/ai-ops/reply/persona'
  | '/ai-ops/reply/persona/detail'
  | '/ai-ops/reply/persona/language'
  | '/ai-ops/reply/field/:field'
  | '/ai-ops/reply/scope/:mode'
  | '/forgot-password';

/** The path of a page that needs no more than its name. */
export type FixedPath = Exclude<PagePattern, `${string}:${string}`>;

type PageOfRequest<Pattern> = Pattern extends `${infer Page}/:requestID` ? Page : never;
/** A page that is opened with a question, without the question's ID. */
export type RequestPage = PageOfRequest<PagePattern>;

type IsPart<Part, Expected> = Part extends (Expected extends `:${string}` ? string : Expected) ? true : false;

type IsPathOf<Path, Pattern> = Path extends `${infer Part}/${infer Rest}`
  ? Pattern extends `${infer Expected}/${infer ExpectedRest}`
    ? IsPart<Part, Expected> extends true
      ? IsPathOf<Rest, ExpectedRest>
      : false
    : false
  : Pattern extends `${string}/${string}`
    ? false
    : IsPart<Path, Pattern>;

type WithoutQuery<Path> = Path extends `${infer Page}?${string}` ? Page : Path;

/** The path itself when it leads to a page. Anything else fits nowhere, so that the type check finds a misspelt one. */
export type PathOfPage<Path> = Path extends unknown
  ? true extends IsPathOf<WithoutQuery<Path>, PagePattern>
    ? Path
    : FixedPath
  : never;
