import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ProfileChanges } from '@/api/userApi';
import { useUnsaved } from '@/components/useUnsaved';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { AVATAR_TYPE_HINT_KEY, pickAvatarImage, prepareAvatarImage, uploadAvatar } from '@/media/avatarUpload';
import type { PreparedImage } from '@/media/image';
import { useObjectUrl } from '@/media/useObjectUrl';
import { usePickFlow } from '@/media/usePickFlow';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { useSelfInfo } from '@/store/entityViews';
import { NAME_ERROR_KEYS } from '@/store/groupErrors';
import { saveOwnProfile } from '@/store/useUserStore';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { showToast } from '@/ui/feedback';
import { InputField } from '@/ui/InputField';
import { ListSection } from '@/ui/ListSection';
import { PictureButton } from '@/ui/PictureButton';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { useTextEdit } from '@/ui/useTextEdit';
import './editProfilePage.css';
import { isUsableNickname, NICKNAME_MAX, profileChanges, SIGNATURE_MAX } from './ownProfile';
import { showRelationFailure } from './relationFailure';

/** The picture that replaces the avatar: it is uploaded at once and saved with the rest of the profile. */
function useNewAvatar() {
  const { state, run, retry } = usePickFlow<string>(AVATAR_TYPE_HINT_KEY);
  /** Whatever is picked after it and then cancelled or unreadable leaves it as it is. */
  const [chosen, setChosen] = useState<{ file: File; faceURL?: string }>();
  const failureKey = 'messageKey' in state ? state.messageKey : undefined;
  useEffect(() => {
    if (failureKey) showToast(tMobile(failureKey), 'error');
  }, [failureKey]);

  const upload = async (file: File) => {
    setChosen({ file });
    const faceURL = await uploadAvatar({ file });
    setChosen({ file, faceURL });
    return faceURL;
  };
  const pick = () =>
    pickAvatarImage((picked) => {
      // A retry uploads what was prepared before.
      let prepared: PreparedImage | undefined;
      void run(async () => {
        prepared ??= await prepareAvatarImage(picked);
        return prepared && upload(prepared.file);
      });
    });

  return {
    pick,
    retry: state.status === 'failed' && state.retryable ? retry : undefined,
    isProcessing: state.status === 'processing',
    preview: useObjectUrl(chosen?.file),
    isChosen: chosen !== undefined,
    /** Gives the address of the chosen picture. One whose upload has failed is uploaded again: nothing if that fails, too. */
    finishUpload: async () => chosen && (chosen.faceURL ?? run(() => upload(chosen.file))),
  };
}

async function saveProfile(changes: ProfileChanges): Promise<void> {
  if (Object.keys(changes).length > 0) await saveOwnProfile(changes);
}

/** Picture, name and words about oneself. */
export default function EditProfilePage() {
  const { t } = useTranslation(MOBILE_NS);
  const self = useSelfInfo();
  const saved = { nickname: self.nickname?.trim() ?? '', signature: self.signature?.trim() ?? '' };
  const nickname = useTextEdit(saved.nickname);
  const signature = useTextEdit(saved.signature);
  const isTyped = nickname.isChanged || signature.isChanged;
  const changes = isTyped ? profileChanges(saved, { nickname: nickname.text, signature: signature.text }) : {};
  const avatar = useNewAvatar();
  const { busy: isSaving, run } = useExclusive();
  const closePage = useClosePage();
  const isDirty = Object.keys(changes).length > 0 || avatar.isChosen;
  useUnsaved(isDirty);

  const save = async () => {
    if (!isUsableNickname(nickname.text)) {
      showToast(t('plsEnterYourNickname'), 'error');
      return;
    }
    if (!(await nickname.mayReplace()) || !(await signature.mayReplace())) return;
    await run(async () => {
      const isStillOnTop = noteTopPage();
      const faceURL = await avatar.finishUpload();
      // Whoever has left while it was uploaded has discarded it all.
      if (!isStillOnTop()) return;
      try {
        await saveProfile(faceURL === undefined ? changes : { ...changes, faceURL });
        // The picture's failure has been told, and it can be tried again.
        if (avatar.isChosen && !faceURL) return;
        showToast(t('uirEditProfileSaveSuccess'), 'success');
        closePage();
      } catch (error) {
        showRelationFailure('saving the profile', error, { overrides: changes.nickname ? NAME_ERROR_KEYS : {} });
      }
    });
  };

  return (
    <>
      <TopBar
        back
        title={t('uirEditProfileTitle')}
        action={{
          label: t('save'),
          onClick: () => void save(),
          loading: isSaving,
          disabled: !isDirty || avatar.isProcessing,
        }}
      />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <div className="vq-editme__who">
            <PictureButton
              camera
              label={t('avatar')}
              busy={avatar.isProcessing}
              disabled={isSaving}
              testId="edit-profile-avatar"
              onClick={avatar.pick}
            >
              <Avatar id={self.userID} name={self.nickname} src={avatar.preview ?? self.faceURL} size="xl" />
            </PictureButton>
            {avatar.retry && (
              <Button variant="text" size="sm" onClick={() => void avatar.retry?.()}>
                {t('retry')}
              </Button>
            )}
          </div>
          <ListSection inset="text">
            <InputField
              label={t('nickname')}
              {...nickname.field}
              placeholder={t('plsEnterYourNickname')}
              maxLength={NICKNAME_MAX}
              disabled={isSaving}
              showCounter={false}
            />
            <InputField
              label={t('uirProfileSignature')}
              {...signature.field}
              placeholder={t('uirProfileSignatureHint')}
              maxLength={SIGNATURE_MAX}
              disabled={isSaving}
              multiline
            />
          </ListSection>
        </div>
      </main>
    </>
  );
}
