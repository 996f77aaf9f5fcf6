import { tMobile } from '@/i18n/i18n';
import { avatarErrorKey, pickAvatarImage, prepareAvatarImage, uploadAvatar } from '@/media/avatarUpload';
import { groupErrorKey } from '@/store/groupErrors';
import { showToast } from '@/ui/feedback';
import { useExclusive } from '@/ui/useExclusive';

interface GroupPictureOptions {
  /** receives the address of the picture */
  onUploaded: (faceURL: string) => unknown;
  /** for a failure without a text of its own */
  fallbackKey?: string;
}

/** Lets the user choose a picture for a group, and uploads it at once. */
export function useGroupPicture({ onUploaded, fallbackKey }: GroupPictureOptions) {
  const { busy, run } = useExclusive();
  const take = async (file: File) => {
    try {
      const prepared = await prepareAvatarImage(file);
      if (prepared) await onUploaded(await uploadAvatar(prepared));
    } catch (error) {
      console.warn('[groups] taking a picture failed', error);
      showToast(tMobile(avatarErrorKey(error) ?? groupErrorKey(error, fallbackKey)), 'error');
    }
  };
  return { busy, pick: () => pickAvatarImage((file) => void run(() => take(file))) };
}
