import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { Button } from './Button';
import { TopBar } from './TopBar';
import { useTexts } from './useTexts';

const TITLE_KEYS: Record<string, string> = {
  newGroup: 'uirNewGroup',
  addFriend: 'addFriend',
  joinGroup: 'plus.joinGroup',
  wallet: 'wallet.title',
  opsConsole: 'placeholder.adminEntry',
  aiOps: 'aiOps.title',
  chatInfo: 'uirChatInfo',
  verification: 'uirVerificationTitle',
  stickerManage: 'stickerManage',
};

/** The page of entries that this build does not hold; the route parameter `name` gives its title. */
export default function StubPage() {
  const t = useTexts();
  const { name } = useRouteParams();
  return (
    <>
      <TopBar back title={t(TITLE_KEYS[name] ?? 'stub.title')} />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <p>{t('stub.body')}</p>
          <Button size="lg" block onClick={() => pushPage(`/stub/deeper-${Date.now()}`)}>
            {t('stub.pushDeeper')}
          </Button>
        </div>
      </main>
    </>
  );
}
