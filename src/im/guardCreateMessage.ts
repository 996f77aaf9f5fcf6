import type { OfflinePushInfo } from './sdkOperations';

const VREL_MESSAGE_CREATE_FAILED = 'VREL_MESSAGE_CREATE_FAILED';
const CREATES_MESSAGE = /create\w+Message/;

/** What a phone shows of a message that the server pushes without knowing its text. */
export const DEFAULT_OFFLINE_PUSH_INFO: OfflinePushInfo = {
  title: 'You has a new message.',
  desc: 'You has a new message.',
  ex: '',
  iOSPushSound: '+1',
  iOSBadgeCount: true,
};

export const isMessageCreateFailed = (error: unknown) =>
  (error as { reason?: unknown } | null | undefined)?.reason === VREL_MESSAGE_CREATE_FAILED;

function isUsableMessage(result: unknown): boolean {
  const message = (result as { data?: { clientMsgID?: unknown; contentType?: unknown } | null } | null | undefined)
    ?.data;
  return (
    typeof message?.clientMsgID === 'string' && message.clientMsgID !== '' && typeof message.contentType === 'number'
  );
}

/** The core's message builders may answer with nothing; then the call fails instead of handing out an empty message. */
export function guardCreateMessage<Sdk extends object>(sdk: Sdk): Sdk {
  return new Proxy(sdk, {
    get(target, name) {
      const member: unknown = Reflect.get(target, name);
      if (typeof name !== 'string' || typeof member !== 'function' || !CREATES_MESSAGE.test(name)) return member;
      return async (...args: unknown[]) => {
        const result: unknown = await member.apply(target, args);
        if (isUsableMessage(result)) return result;
        const errMsg = `${name} returned an empty message`;
        throw { errCode: -1, errMsg, reason: VREL_MESSAGE_CREATE_FAILED, method: name };
      };
    },
  });
}
