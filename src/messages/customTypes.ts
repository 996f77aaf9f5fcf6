/** What a custom message is: the `customType` of its payload. */
export const CUSTOM_MESSAGE_TYPE = {
  CallInvite: 200,
  CallAccept: 201,
  CallReject: 202,
  CallCancel: 203,
  CallHangUp: 204,
  CallRecord: 205,
  CallBusy: 206,
  Collected: 300,
  Dice: 901,
  Sticker: 902,
  Rps: 903,
  RemovedFromGroup: 912,
  GroupDisbanded: 913,
  BlockedByFriend: 920,
  DeletedByFriend: 921,
  RedPacket: 930,
  Transfer: 931,
  PersonalCard: 'personal_card',
  GroupInviteCard: 'group_invite_card',
  OfficialNotification: 'official_notification',
  PinTip: 'pin_tip',
  GroupMemberJoined: 'group_member_joined',
  PinUpdate: 'pin_update',
  DraftUpdate: 'draft_update',
  MomentsNotifyNew: 'moments_notify_new',
  MomentsNotifyRead: 'moments_notify_read',
} as const;

export type CustomMessageType = (typeof CUSTOM_MESSAGE_TYPE)[keyof typeof CUSTOM_MESSAGE_TYPE];

type CallSignalKind = 'invite' | 'accept' | 'reject' | 'cancel' | 'hangUp' | 'busy';

export const CALL_SIGNAL_TYPES = {
  invite: CUSTOM_MESSAGE_TYPE.CallInvite,
  accept: CUSTOM_MESSAGE_TYPE.CallAccept,
  reject: CUSTOM_MESSAGE_TYPE.CallReject,
  cancel: CUSTOM_MESSAGE_TYPE.CallCancel,
  hangUp: CUSTOM_MESSAGE_TYPE.CallHangUp,
  busy: CUSTOM_MESSAGE_TYPE.CallBusy,
} as const satisfies Record<CallSignalKind, number>;

/** The signal by its custom type. The record of a call is none: the server writes it. */
export const CALL_SIGNAL_KINDS: Readonly<Record<number, CallSignalKind | undefined>> = Object.fromEntries(
  Object.entries(CALL_SIGNAL_TYPES).map(([kind, type]) => [type, kind as CallSignalKind]),
);

export const isCallEndingSignal = (kind: CallSignalKind): boolean =>
  kind === 'reject' || kind === 'cancel' || kind === 'hangUp' || kind === 'busy';
