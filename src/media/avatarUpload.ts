import { toRelativeMediaPath } from '@/format/mediaUrl';
import { tMobile } from '@/i18n/i18n';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { holdReload } from '@/store/reloadHold';
import { cropPicture } from './AvatarCropper';
import type { ImageProbe } from './decodePicture';
import { AVATAR_PRESET, type PreparedImage, prepareImage } from './image';
import { mediaErrorKey } from './mediaErrors';
import { pickMediaWithSheet } from './pickMedia';
import { uploadFileToIm } from './upload';

const AVATAR_TYPES = ['jpeg', 'jpg', 'png', 'webp', 'heic', 'heif'];

/** Said of a picture that cannot be an avatar. */
export const AVATAR_TYPE_HINT_KEY = 'uirAvatarTypeHint';

/** Asks for album or camera. */
export function pickAvatarImage(onPicked: (file: File) => void): void {
  pickMediaWithSheet({
    kind: 'image',
    whitelist: AVATAR_TYPES,
    texts: { album: tMobile('toolboxAlbum'), camera: tMobile('toolboxCamera') },
    onPicked: ([file]) => file && onPicked(file),
  });
}

/** The square that the person chooses, as a JPEG ready to be uploaded; nothing when the choice was cancelled. */
export function prepareAvatarImage(file: File): Promise<PreparedImage | undefined> {
  const isStillOnTop = noteTopPage();
  const cropper = async (picture: ImageProbe) => (isStillOnTop() ? cropPicture(picture) : undefined);
  const prepared = prepareImage(file, { whitelist: AVATAR_TYPES, ...AVATAR_PRESET, cropper });
  // what the camera has just taken is nowhere else
  return prepared.finally(holdReload());
}

/** Gives the address to store with the profile or group. */
export async function uploadAvatar({ file }: Pick<PreparedImage, 'file'>): Promise<string> {
  const { data } = await uploadFileToIm(file).finally(holdReload());
  if (!data.url) throw new Error('avatar upload: empty url');
  return toRelativeMediaPath(data.url);
}

/** The text for a picture that cannot be used; nothing for any other failure. */
export const avatarErrorKey = (error: unknown): string | undefined => mediaErrorKey(error, AVATAR_TYPE_HINT_KEY);
