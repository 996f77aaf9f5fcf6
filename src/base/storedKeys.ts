/**
 * Every entry of local storage, by how long it lives. `*` stands for an ID, mostly that of the person it belongs to.
 * Whoever adds one decides here what becomes of it when the session ends.
 */
export const STORED_KEYS = {
  /** Belongs to the installation, whoever uses it. */
  device: [
    'IM_LOCALE',
    'IM_LOCALE_FOLLOW_SYSTEM',
    'VREL_SHELL_PROBE',
    'vq.shell.callGuideShown',
    'vq.showMessageDetail',
    'vq.update.ignored',
    'vq.update.lastAttemptAt',
    'vrel.badgeSetAt',
    'vrel.call.notifyGuideAt',
    'vrel.formerUser',
    'vrel.localDbReconcile',
    'vrel.ownSessionEnd',
    'vrel.serverAhead',
    'vrel.theme',
    'vrel:perf:did',
    'vrel:perf:q',
    'vrel_device_id',
    'vrel_expired_user',
    'vrel_last_login_account',
    'vrel_left_sessions',
    'vrel_registering',
    'vrel_signing_out',
    'vrel_unsent_user',
    'vrelmoot:diag:ring',
    'vrelmoot:pwa:notif-dismissed',
  ],
  /** Waits for the same person, also when they sign out: no server could give it back. */
  person: ['*_quickReplies', 'VREL_MOMENTS_SEEN_AT_*', 'vrel_security_setup_skips_*'],
  /** Was not sent yet. It waits for the same person when their session ends, but not when they sign out. */
  unsent: ['vrel:momentrequest:*', 'vrel:momenttext:*', 'vrel:unfinishededits:*', 'vrel:unstoredtexts:*'],
  /** Goes with the messages in this browser: they stay only for somebody whose session has expired. */
  chats: [
    'vq.appRead.friend.*',
    'vq.appRead.group.*',
    'vq.openPayments',
    'vq.unreadMarks.*',
    'vrel.groupGone.*',
    'vrel.moments.aiComment',
    'vrel:builtmedia:*',
    'vrel:draftbase:*',
    'vrel:draftcontext:*',
    'vrel:draftledger:*',
    'vrel:emoji:recent',
    'vrel:groupnames:*',
    'vrel_packet_status_v1:*',
    'vrel_transfer_truth_v1:*',
    'vrel_voice_played_*',
  ],
  /** Ends with the session, however that ends. */
  session: [
    'vq.cameraCapture.armed',
    'vq.cameraCapture.trace',
    'vq.convSnap.v*',
    'vq.lastPayout',
    'vq.walletFrozen',
    'vrel_chat_token',
    'vrel_device_bound_for',
    'vrel_device_bound_version',
    'vrel_im_token',
    'vrel_must_change_password',
    'vrel_user_id',
    'vrelmoot:preventive-restore',
  ],
} as const;

export type StoredLife = keyof typeof STORED_KEYS;

type KeyPattern = (typeof STORED_KEYS)[StoredLife][number];
type Matching<Pattern> = Pattern extends `${infer Start}*${infer End}` ? `${Start}${string}${End}` : Pattern;

export type StoredKey = Matching<KeyPattern>;
