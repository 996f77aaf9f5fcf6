// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { popPage, pushPage } from '@/mobile/shell/frame/useNavStore';
import { openMoneyForm } from './MoneyForm';
import { runMoneySend } from './runMoneySend';
import { getWalletConfig } from './walletApi';

vi.mock('./walletApi');
// null means the form was left, so a send ends right after its form has opened.
vi.mock('./MoneyForm', () => ({ openMoneyForm: vi.fn(async () => null) }));

test('a form that waits for a slow server opens only in the chat where it was asked for', async () => {
  let answer = (_: { currency: string }) => {};
  // Both sends wait on this one promise, which stays open until answer is called.
  vi.mocked(getWalletConfig).mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const transferTo = (userID: string) =>
    runMoneySend({ mode: 'transfer', scene: 'single', peer: { userID, nickname: userID, faceURL: '' } });
  // Each send notes its top page at once when called. Olive's chat is gone before the answer
  // comes, so her send stops without a form and doesn't block Ben's.
  pushPage('/chat/si_alice_olive');
  const forms = [transferTo('olive')];
  popPage();
  pushPage('/chat/si_alice_ben');
  forms.push(transferTo('ben'));
  answer({ currency: 'USD' });
  await Promise.all(forms);
  expect(vi.mocked(openMoneyForm).mock.calls.map(([{ peer }]) => peer?.userID)).toEqual(['ben']);
});
