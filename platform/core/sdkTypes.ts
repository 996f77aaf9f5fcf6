import type { ImSdkResult } from '@/im/types';

/** What every event handler receives. */
export interface SdkEventPayload {
  errCode: number;
  errMsg: string;
  data?: unknown;
  operationID: string;
}

export type SdkEventHandler = (payload: SdkEventPayload) => void;

export type SdkOperation = (...args: unknown[]) => Promise<ImSdkResult>;

export interface SdkConfig {
  coreWasmPath: string;
  sqlWasmPath: string;
  debug: boolean;
}

/** The facade: events, start and exit signals, and one function for every operation. */
export interface Sdk {
  on(event: string, handler: SdkEventHandler): void;
  off(event: string, handler: SdkEventHandler): void;
  /** The host may replace it: every event of the core goes through this member. */
  emit(event: string, payload: SdkEventPayload): void;
  /** Any value but null: ready for calls. */
  started: Promise<unknown>;
  /** Settles when the core stops for good. */
  exited: Promise<void>;
  [operation: string]: unknown;
}
