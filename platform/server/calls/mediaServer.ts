import { createHmac } from 'node:crypto';
import { z } from 'zod';

const iceServer = z.object({
  urls: z.union([z.string(), z.array(z.string())]),
  username: z.string().optional(),
  credential: z.string().optional(),
});
export type IceServer = z.infer<typeof iceServer>;

/** A media room server and the key pair with which it knows this one. */
export interface MediaServer {
  /** begins with "ws" or "wss" */
  url: string;
  key: string;
  secret: string;
}

const TOKEN_LIFE_SEC = 600;

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');

/** Lets one person into one room. Who is in stays in when the token has run out. */
export function mediaServerToken({ key, secret }: MediaServer, userID: string, room: string): string {
  const now = Math.floor(Date.now() / 1000);
  const grant = { room, roomJoin: true, canPublish: true, canSubscribe: true };
  const claims = { iss: key, sub: userID, nbf: now - 10, exp: now + TOKEN_LIFE_SEC, video: grant };
  const text = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`;
  return `${text}.${createHmac('sha256', secret).update(text).digest('base64url')}`;
}

interface CallEnvironment {
  CALL_SERVER?: string;
  CALL_SERVER_KEY?: string;
  CALL_SERVER_SECRET?: string;
  ICE_SERVERS?: string;
}

/** Reads where calls meet from the environment; a setting that cannot work is refused. */
export function readCallSettings(env: CallEnvironment): { mediaServer: MediaServer | null; iceServers: IceServer[] } {
  const { CALL_SERVER: url = '', CALL_SERVER_KEY: key = '', CALL_SERVER_SECRET: secret = '', ICE_SERVERS } = env;
  const given = [url, key, secret].filter(Boolean).length;
  if (given > 0 && given < 3) throw new Error('CALL_SERVER, CALL_SERVER_KEY and CALL_SERVER_SECRET belong together');
  if (url && !/^wss?:\/\//.test(url)) throw new Error('CALL_SERVER begins with "wss://"');
  return { mediaServer: url ? { url, key, secret } : null, iceServers: ICE_SERVERS ? readIceServers(ICE_SERVERS) : [] };
}

function readIceServers(text: string): IceServer[] {
  try {
    return z.array(iceServer).parse(JSON.parse(text));
  } catch {
    throw new Error(
      'ICE_SERVERS is a JSON list such as [{"urls":"turn:turn.example.org","username":"…","credential":"…"}]',
    );
  }
}
