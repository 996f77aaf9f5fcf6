import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { Button } from '@/ui/Button';
import { useTexts } from '@/ui/useTexts';
import './aiAccountGuide.css';
import { needsAiAccountGuide, useAiAccountsSummary } from './aiAccountsSummary';
import { AI_ACCOUNTS_PATH } from './aiOverview';

/** Whether an AI account is needed first. */
export function useAiAccountGuide(enabled: boolean) {
  const summary = useAiAccountsSummary(enabled);
  return {
    ready: summary !== null,
    needGuide: needsAiAccountGuide(enabled, summary),
    count: summary?.count ?? null,
  };
}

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
