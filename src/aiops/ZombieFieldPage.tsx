import { useState } from 'react';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { AiTextEditPage, type AiTextEditSpec } from './AiTextEditPage';
import type { ZombieAccount } from './zombieApi';
import { getZombieDraft, patchZombieDraft } from './zombieDrafts';
import { isZombieNicknameTaken, validateZombieAge, ZOMBIE_FIELD_LIMITS, type ZombieField } from './zombieRules';
import { useZombies } from './zombies';

const LABELS: Record<ZombieField, string> = {
  nickname: 'uirZombieNickname',
  age: 'uirZombieAge',
  region: 'uirZombieRegion',
  occupation: 'uirZombieOccupation',
  interests: 'uirZombieInterests',
  catchphrase: 'uirZombieCatchphrase',
  personality: 'uirZombiePersonality',
  background: 'uirZombieBackground',
};

const isField = (field: string): field is ZombieField => Object.hasOwn(ZOMBIE_FIELD_LIMITS, field);

function useSpec(account: ZombieAccount, field: ZombieField): AiTextEditSpec {
  const t = useTexts();
  const { accounts = [] } = useZombies().data ?? {};
  const { userID } = account;
  const maxLength = ZOMBIE_FIELD_LIMITS[field];
  const spec = {
    title: t(LABELS[field]),
    initial: String(account[field] || ''),
    maxLength,
    onConfirm: (text: string) => patchZombieDraft(userID, { [field]: field === 'age' ? Number(text) : text }),
  };
  switch (field) {
    case 'nickname': {
      const validate = (text: string) => {
        if (!text) return t('uirZombieNicknameEmpty');
        return isZombieNicknameTaken(accounts, text, userID) ? t('uirZombieNicknameDuplicated') : null;
      };
      return { ...spec, validate };
    }
    case 'age': {
      const validate = (text: string) => {
        const key = validateZombieAge(text);
        return key && t(key);
      };
      return { ...spec, digitsOnly: true, hint: t('uirZombieAgeHint'), validate };
    }
    case 'occupation':
    case 'interests':
      return { ...spec, placeholder: t(`${LABELS[field]}Placeholder`), counter: (count) => `${count}/${maxLength}` };
    case 'personality':
    case 'background':
      return { ...spec, multiline: true };
    default:
      return spec;
  }
}

function FieldEditor({ account, field }: { account: ZombieAccount; field: ZombieField }) {
  return <AiTextEditPage spec={useSpec(account, field)} />;
}

/** One text of an AI account that is being edited. */
export default function ZombieFieldPage() {
  const { userID, field } = useRouteParams();
  const [account] = useState(() => getZombieDraft(userID)?.draft);
  const isKnown = account !== undefined && isField(field);
  useCloseWithout(isKnown);
  return isKnown ? <FieldEditor account={account} field={field} /> : <TopBar back />;
}
