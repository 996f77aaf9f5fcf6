import { useEffect, useState } from 'react';
import { AiAccountGuide } from '@/aiops/AiAccountGuide';
import { useNeedsZombies } from '@/aiops/zombies';
import { ListSection } from '@/ui/ListSection';
import { SwitchRow } from '@/ui/SwitchRow';
import { useTexts } from '@/ui/useTexts';
import { loadAiCommentPreference, saveAiCommentPreference } from './aiCommentPreference';

interface AiCommentRowProps {
  disabled: boolean;
  /** whether AI accounts shall comment on the post; told at first and after every change */
  onChange: (isOn: boolean) => void;
}

/** Lets an operator have a post commented on by her AI accounts. */
export function AiCommentRow({ disabled, onChange }: AiCommentRowProps) {
  const t = useTexts();
  const needGuide = useNeedsZombies();
  const [preference, setPreference] = useState<boolean>();
  useEffect(() => {
    let isCurrent = true;
    void loadAiCommentPreference().then((isOn) => {
      if (isCurrent) setPreference(isOn);
    });
    return () => {
      isCurrent = false;
    };
  }, []);
  const isOn = preference !== false && !needGuide;
  useEffect(() => onChange(isOn), [isOn, onChange]);
  return (
    <>
      <ListSection inset="text">
        <SwitchRow
          label={t('uirComposeAiComment')}
          subtitle={t('uirComposeAiCommentHint')}
          value={isOn}
          disabled={disabled || preference === undefined || needGuide}
          onChange={(value) => {
            setPreference(value);
            saveAiCommentPreference(value);
          }}
          testId="compose-ai-comment"
        />
      </ListSection>
      {needGuide && <AiAccountGuide />}
    </>
  );
}
