import type { Device } from './devices';

/** In whose name a request runs: known from the connection, never from the request. */
export interface Caller {
  userID: string;
  platformID: number;
  /** missing when the server itself asks, for seed data */
  device?: Device;
}
