import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { Button } from '@/ui/Button';
import { useTexts } from '@/ui/useTexts';
import './aiAccountGuide.css';
import { AI_ACCOUNTS_PATH } from './aiOverview';

/** For whoever needs an AI account first; see `useNeedsZombies`. */
export function AiAccountGuide() {
  const t = useTexts();
  return (
    <div className="vq-guide" data-testid="ai-account-guide">
      <span>{t('uirZombieRequired')}</span>
      <Button size="sm" onClick={() => pushPage(AI_ACCOUNTS_PATH)}>
        {t('uirZombieGoCreate')}
      </Button>
    </div>
  );
}
