import { Bot, Clock, Languages, MessageSquareText, Repeat, Sparkles, Tag } from 'lucide-react';
import { groupPagePath } from '@/groups/groupPaths';
import { tMobile } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { EntryRow } from '@/ui/EntryRow';
import { showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListSection } from '@/ui/ListSection';
import { SwitchRow } from '@/ui/SwitchRow';
import { useTexts } from '@/ui/useTexts';
import { AiAccountGuide } from './AiAccountGuide';
import { AI_ACCOUNTS_PATH } from './aiOverview';
import type { GroupPumpConfig, GroupPumpPatch } from './groupPumpApi';
import {
  activeWindowLabel,
  dailyCapChoices,
  formatWindowMinute,
  PUMP_LANGUAGES,
  PUMP_MODES,
  PUMP_WINDOW_PRESETS,
  PUMP_WINDOW_SLOTS,
  pumpLanguageLabelKey,
  pumpModeLabelKey,
  quietHoursText,
} from './groupPumpRules';
import './groupPumpSection.css';
import { showPicker } from '@/ui/showPicker';
import { saveGroupPumpConfig, setGroupPumping, useGroupPump, useGroupRounds } from './groupPump';
import { useNeedsZombies } from './zombies';

async function save(groupID: string, patch: GroupPumpPatch): Promise<void> {
  try {
    await saveGroupPumpConfig(groupID, patch);
  } catch (error) {
    console.warn('[pump] setPumpIntent failed', error);
    showToast(tMobile('uirPumpWindowRejected'), 'error');
  }
}

const translated = <T,>(options: readonly { value: T; label: string }[]) =>
  options.map(({ value, label }) => ({ value, label: tMobile(label) }));

/** Hours of one's own take two more choices. */
function pickWindow({ groupID, activeWindowPreset }: GroupPumpConfig): void {
  const slots = PUMP_WINDOW_SLOTS.map((value) => ({ value, label: formatWindowMinute(value) }));
  const pickEnd = (activeWindowStart: number) =>
    showPicker({
      title: tMobile('uirPumpWindowEnd'),
      options: slots,
      onPick: (activeWindowEnd) =>
        void save(groupID, { activeWindowPreset: 'custom', activeWindowStart, activeWindowEnd }),
    });
  showPicker<string>({
    title: tMobile('uirPumpActiveWindow'),
    options: translated(PUMP_WINDOW_PRESETS),
    chosen: activeWindowPreset,
    onPick: (preset) => {
      if (preset !== 'custom') void save(groupID, { activeWindowPreset: preset });
      else showPicker({ title: tMobile('uirPumpWindowStart'), options: slots, onPick: pickEnd });
    },
  });
}

function PumpRows({ config, needGuide }: { config: GroupPumpConfig; needGuide: boolean }) {
  const t = useTexts();
  const { groupID, pumpMode, language, maxDailyTriggers, maxDailyTriggersLimit } = config;
  const window = activeWindowLabel(config);
  const pickMode = () =>
    showPicker<string>({
      title: t('uirPumpMode'),
      options: translated(PUMP_MODES),
      chosen: pumpMode,
      onPick: (value) => void save(groupID, { pumpMode: value }),
    });
  const pickRounds = () =>
    showPicker({
      title: t('uirPumpMaxDailyTriggers'),
      options: dailyCapChoices(maxDailyTriggersLimit, maxDailyTriggers).map((value) => ({ value, label: `${value}` })),
      chosen: maxDailyTriggers,
      onPick: (value) => void save(groupID, { maxDailyTriggers: value }),
    });
  const pickLanguage = () =>
    showPicker<string>({
      title: t('uirPumpLanguage'),
      options: translated(PUMP_LANGUAGES),
      chosen: language,
      onPick: (value) => void save(groupID, { language: value }),
    });
  return (
    <>
      <SwitchRow
        icon={<Sparkles className="vq-icon" />}
        label={t('uirPumpTitle')}
        value={config.isPumping && !needGuide}
        disabled={needGuide}
        onChange={(isOn) => setGroupPumping(groupID, isOn)}
        testId="pump-switch"
      />
      <EntryRow
        icon={<Tag className="vq-icon" />}
        label={t('uirPumpTopic')}
        value={config.pumpTopic || t('uirPumpTopicEmpty')}
        onClick={() => pushPage(groupPagePath(groupID, 'pump-topic'))}
        testId="pump-topic"
      />
      <EntryRow
        icon={<MessageSquareText className="vq-icon" />}
        label={t('uirPumpMode')}
        value={t(pumpModeLabelKey(pumpMode))}
        onClick={pickMode}
      />
      <EntryRow
        icon={<Clock className="vq-icon" />}
        label={t('uirPumpActiveWindow')}
        value={'text' in window ? window.text : t(window.key)}
        wholeValue
        onClick={() => pickWindow(config)}
      />
      <EntryRow
        icon={<Repeat className="vq-icon" />}
        label={t('uirPumpMaxDailyTriggers')}
        value={maxDailyTriggers}
        onClick={pickRounds}
      />
      <EntryRow
        icon={<Languages className="vq-icon" />}
        label={t('uirPumpLanguage')}
        value={t(pumpLanguageLabelKey(language))}
        onClick={pickLanguage}
      />
      <EntryRow
        icon={<Bot className="vq-icon" />}
        label={t('uirPumpCurrent', { n: config.inGroup })}
        value={t(needGuide ? 'uirPumpNoZombie' : 'uirPumpManageAccounts')}
        onClick={() => pushPage(AI_ACCOUNTS_PATH)}
      />
    </>
  );
}

/** How the operator's AI accounts liven up a group of hers; nothing where the server has no answer. */
export function GroupPumpSection({ groupID }: { groupID: string }) {
  const t = useTexts();
  const config = useGroupPump(groupID);
  const { isPaused, roundsToday } = useGroupRounds(groupID) ?? {};
  const needGuide = useNeedsZombies();
  if (!config) return null;
  const quiet = quietHoursText(config);
  const isBoosting = isPaused === false && config.isPumping;
  return (
    <>
      <ListSection
        testId="group-pump"
        note={
          <>
            {quiet && <span>{t('uirPumpWindowQuietHint', quiet)}</span>}
            {isBoosting && (
              <span className="vq-boost vq-num">{t('uirPumpStatusLine', { n: roundsToday, count: roundsToday })}</span>
            )}
          </>
        }
      >
        <PumpRows config={config} needGuide={needGuide} />
      </ListSection>
      {isPaused && <InlineNotice tone="warning" text={t('uirPumpPausedHint')} />}
      {needGuide && <AiAccountGuide />}
    </>
  );
}
