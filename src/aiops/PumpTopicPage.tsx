import { tMobile } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { showToast } from '@/ui/feedback';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { AiTextEditPage } from './AiTextEditPage';
import { setGroupPumpTopic, useGroupPump } from './groupPump';
import { PUMP_TOPIC_MAX } from './groupPumpRules';

async function saveTopic(groupID: string, topic: string): Promise<void> {
  try {
    await setGroupPumpTopic(groupID, topic);
  } catch (error) {
    console.warn('[pump] save topic failed', error);
    showToast(tMobile('operationFailed'), 'error');
  }
}

/** What the AI accounts of a group talk about. */
export default function PumpTopicPage() {
  const t = useTexts();
  const { groupID } = useRouteParams();
  const config = useGroupPump(groupID);
  // opened by its address alone: an empty field would wipe the topic that is stored
  if (!config) return <TopBar back title={t('uirPumpTopic')} />;
  return (
    <AiTextEditPage
      spec={{
        title: t('uirPumpTopic'),
        initial: config.pumpTopic,
        maxLength: PUMP_TOPIC_MAX,
        onConfirm: (topic) => void saveTopic(groupID, topic),
      }}
    />
  );
}
