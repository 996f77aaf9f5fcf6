import { passwordOf } from '@platform/server/account/secrets';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';

export const PIN = '271828';

/** The demo people with their money, each signed in and with a payment PIN. */
export async function startWallets(settings = {}) {
  const platform = await startTestPlatform({ demoData: true, demoPassword: PASSWORD, rateLimits: false, ...settings });
  const { call, signIn } = platform;

  const enter = async (account: string) => {
    const { data } = await signIn(account);
    const ask = async (path: string, body: object = {}) => call(`/wallet/${path}`, body, data.chatToken);
    await ask('paypwd/set', { loginPassword: passwordOf(PASSWORD), password: PIN });
    return {
      userID: data.userID as string,
      imToken: data.imToken as string,
      token: data.chatToken as string,
      ask,
      balance: async () => (await ask('balance')).data as { availableCents: number; frozenCents: number },
      /** Enters the PIN for a payment; `sent` is what is then really asked for. */
      pay: async (path: string, binding: object, more: object, sent: object = {}) => {
        const { payTicket } = (await ask('paypwd/verify', { ...binding, password: PIN })).data;
        return ask(path, { ...binding, ...more, payTicket, ...sent });
      },
    };
  };
  return { ...platform, enter };
}
