import { HOUR_MS } from '@/base/durations';
import type { DaySpan } from './aiops/dayHours';
import type { IceServer, MediaServer } from './calls/mediaServer';

const MB = 1024 * 1024;

export interface Settings {
  /** Password of the demo accounts; '' keeps the present one, or makes one at the first start. */
  demoPassword: string;
  /** Whether the first start makes demo accounts with something to look at. */
  demoData: boolean;
  /** Whether a device that the account does not know needs a login code and is held back for a while. */
  enforceDevices: boolean;
  deviceLimit: number;
  /** Whether a new device above the limit may push out another one. */
  evictDevices: boolean;
  freshHours: number;
  inactiveDays: number;
  codeLifeMs: number;
  codeResendMs: number;
  recoveryWaitMs: number;
  deletionCoolOffDays: number;
  deletionDeadlineDays: number;
  /** How long an organisation that lost its badge has to wait before it applies again. */
  verificationPauseDays: number;
  /** Of a new data folder, '' = US dollars; an old one keeps the currency it has. */
  walletCurrency: string;
  packetLifeMs: number;
  /** How long the payment PIN stays locked after too many wrong ones. */
  payPinLockMs: number;
  depositReviewMs: number;
  withdrawReviewMs: number;
  uploadMaxBytes: number;
  pictureMaxBytes: number;
  /** Whether callers have budgets of requests; wrong passwords are counted in any case. */
  rateLimits: boolean;
  /** Where calls meet; without one the two browsers send to each other. */
  mediaServer: MediaServer | null;
  /** STUN and TURN servers, by which phones in different networks find each other. */
  iceServers: IceServer[];
  /** after which a call lapses in which the two have not met; the caller's own phone gives up after 60 s */
  callRingMs: number;
  /** after which a call ends that one or both have left; their phones give up after 15 s */
  callApartMs: number;
  /** How long the AI takes for a sentence: answers come after one, a round of a group's accounts takes several. */
  aiPaceMs: number;
  /** in which the AI begins nothing, and answers wait for the morning */
  aiQuietHours: DaySpan | null;
}

export const DEFAULT_SETTINGS: Settings = {
  demoPassword: '',
  demoData: true,
  enforceDevices: true,
  deviceLimit: 5,
  evictDevices: true,
  freshHours: 24,
  inactiveDays: 90,
  codeLifeMs: 10 * 60_000,
  codeResendMs: 60_000,
  recoveryWaitMs: 24 * HOUR_MS,
  deletionCoolOffDays: 7,
  deletionDeadlineDays: 15,
  verificationPauseDays: 30,
  walletCurrency: '',
  packetLifeMs: 24 * HOUR_MS,
  payPinLockMs: 3 * HOUR_MS,
  depositReviewMs: 10_000,
  withdrawReviewMs: 30_000,
  uploadMaxBytes: 100 * MB,
  pictureMaxBytes: 10 * MB,
  rateLimits: true,
  mediaServer: null,
  iceServers: [],
  callRingMs: 75_000,
  callApartMs: 30_000,
  aiPaceMs: 5000,
  aiQuietHours: { start: 1410, end: 450 },
};
