import { useEffect, useState } from 'react';
import { useUnsaved } from '@/components/useUnsaved';
import { tMobile } from '@/i18n/i18n';
import { avatarErrorKey, pickAvatarImage, prepareAvatarImage, uploadAvatar } from '@/media/avatarUpload';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { displayNameOf } from '@/store/displayNames';
import { groupErrorKey, NAME_ERROR_KEYS } from '@/store/groupErrors';
import { Avatar } from '@/ui/Avatar';
import { EntryRow } from '@/ui/EntryRow';
import { showToast } from '@/ui/feedback';
import { ListSection } from '@/ui/ListSection';
import { showPicker } from '@/ui/showPicker';
import { TopBar } from '@/ui/TopBar';
import { useBottomFill } from '@/ui/useBottomFill';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import type { ZombieAccount } from './zombieApi';
import { dropZombieDraft, openZombieDraft, patchZombieDraft, useZombieDraft } from './zombieDrafts';
import {
  diffZombieFields,
  ZOMBIE_LANGUAGES,
  ZOMBIE_ROLE_TYPES,
  ZOMBIE_STYLE_TYPES,
  type ZombieField,
  zombieRoleKey,
  zombieStyleKey,
} from './zombieRules';
import { findZombie, updateZombie } from './zombies';

const GENDERS = [
  { value: 1, label: 'uirZombieGenderMale' },
  { value: 2, label: 'uirZombieGenderFemale' },
];

async function takePicture(userID: string, file: File): Promise<void> {
  try {
    const prepared = await prepareAvatarImage(file);
    if (prepared) patchZombieDraft(userID, { faceURL: await uploadAvatar(prepared) });
  } catch (error) {
    console.warn('[zombie-edit] avatar failed', error);
    showToast(tMobile(avatarErrorKey(error) ?? groupErrorKey(error, 'operationFailed')), 'error');
  }
}

function PersonaRows({ draft }: { draft: ZombieAccount }) {
  const t = useTexts();
  const { userID } = draft;
  const edit = (field: ZombieField) => () => pushPage(`/ai-ops/accounts/${encodeURIComponent(userID)}/field/${field}`);
  const genders = GENDERS.map(({ value, label }) => ({ value, label: t(label) }));
  const roles = ZOMBIE_ROLE_TYPES.map((value) => ({ value: value as string, label: t(zombieRoleKey(value) ?? value) }));
  const styles = ZOMBIE_STYLE_TYPES.map((value) => ({
    value: value as string,
    label: t(zombieStyleKey(value) ?? value),
  }));
  const languages = ZOMBIE_LANGUAGES.map(({ code, label }) => ({ value: code as string, label }));
  const labelIn = <T,>(options: { value: T; label: string }[], value: T) =>
    options.find((option) => option.value === value)?.label;
  const pick =
    <T extends string | number>(field: keyof ZombieAccount, options: { value: T; label: string }[]) =>
    () =>
      showPicker({
        options,
        chosen: draft[field] as T,
        onPick: (value) => patchZombieDraft(userID, { [field]: value }),
      });
  return (
    <ListSection title={t('uirZombiePersona')} inset="text">
      <EntryRow label={t('uirZombieGender')} value={labelIn(genders, draft.gender)} onClick={pick('gender', genders)} />
      <EntryRow label={t('uirZombieAge')} value={draft.age > 0 ? draft.age : ''} onClick={edit('age')} />
      <EntryRow label={t('uirZombieRegion')} value={draft.region} onClick={edit('region')} />
      <EntryRow label={t('uirZombieOccupation')} value={draft.occupation} onClick={edit('occupation')} />
      <EntryRow label={t('uirZombieInterests')} value={draft.interests} onClick={edit('interests')} />
      <EntryRow
        label={t('uirZombieRoleType')}
        value={labelIn(roles, draft.roleType) ?? draft.roleType}
        onClick={pick('roleType', roles)}
      />
      <EntryRow
        label={t('uirZombieStyleType')}
        value={labelIn(styles, draft.styleType) ?? draft.styleType}
        onClick={pick('styleType', styles)}
      />
      <EntryRow
        label={t('uirZombieLanguage')}
        value={labelIn(languages, draft.language) ?? draft.language}
        onClick={pick('language', languages)}
      />
      <EntryRow label={t('uirZombieCatchphrase')} value={draft.catchphrase} onClick={edit('catchphrase')} />
      <EntryRow label={t('uirZombiePersonality')} value={draft.personality} onClick={edit('personality')} />
      <EntryRow label={t('uirZombieBackground')} value={draft.background} onClick={edit('background')} />
    </ListSection>
  );
}

/** What an AI account is like. Nothing is kept when the page closes without a save. */
export default function ZombieEditPage() {
  const t = useTexts();
  const { userID } = useRouteParams();
  const entry = useZombieDraft(userID);
  const closePage = useClosePage();
  const avatar = useExclusive();
  const saving = useExclusive();
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  useBottomFill(scroller, 'cards');

  const isOpen = entry !== undefined;
  useEffect(() => {
    if (isOpen) return;
    const account = findZombie(userID);
    if (account) openZombieDraft(account);
    else closePage();
  }, [isOpen, userID, closePage]);
  useEffect(() => () => dropZombieDraft(userID), [userID]);

  const changes = entry ? diffZombieFields(entry.base, entry.draft) : {};
  const isChanged = Object.keys(changes).length > 0;
  useUnsaved(isChanged);
  if (!entry) return <TopBar back title={t('uirZombieEditTitle')} />;

  const { draft } = entry;
  const save = () =>
    void saving.run(async () => {
      if (!isChanged || avatar.busy) return;
      try {
        await updateZombie(userID, changes);
        showToast(t('uirZombieSaved'), 'success');
        closePage();
      } catch (error) {
        console.warn('[zombie-edit] save failed', error);
        showToast(t(groupErrorKey(error, 'saveFailed', 'nickname' in changes ? NAME_ERROR_KEYS : {})), 'error');
      }
    });
  const pickPicture = () => {
    if (!avatar.busy && !saving.busy) pickAvatarImage((file) => void avatar.run(() => takePicture(userID, file)));
  };
  return (
    <>
      <TopBar
        back
        title={t('uirZombieEditTitle')}
        action={{
          label: t('uirZombieSave'),
          disabled: !isChanged || avatar.busy,
          loading: saving.busy,
          onClick: save,
        }}
      />
      <main className="vq-scroll" ref={setScroller}>
        <div className="vq-page__pad" data-testid="ai-account-edit">
          <ListSection inset="text">
            <EntryRow
              leading={<Avatar size="sm" id={userID} name={displayNameOf(draft)} src={draft.faceURL} />}
              label={t('uirZombieAvatar')}
              disabled={avatar.busy}
              onClick={pickPicture}
            />
            <EntryRow
              label={t('uirZombieNickname')}
              value={draft.nickname}
              onClick={() => pushPage(`/ai-ops/accounts/${encodeURIComponent(userID)}/field/nickname`)}
              testId="ai-account-nickname"
            />
          </ListSection>
          <PersonaRows draft={draft} />
        </div>
      </main>
    </>
  );
}
