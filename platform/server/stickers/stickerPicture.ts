import { Refusal } from '@platform/server/http/refusal';
import { PIXELS_MAX } from '@platform/server/objects/pictureSize';
import sharp from 'sharp';

const STICKER_PX = 512;
/** What a grid of stickers shows. */
const THUMB_PX = 216;

interface StickerPicture {
  picture: Buffer;
  /** missing for a picture that is small itself */
  thumb?: Buffer;
  width: number;
  height: number;
  animated: boolean;
}

/** Makes any picture small enough to lie in a grid of hundreds; moving ones go on moving. */
export async function drawSticker(file: string): Promise<StickerPicture> {
  try {
    const { data: picture, info } = await sharp(file, { animated: true, limitInputPixels: PIXELS_MAX })
      .autoOrient()
      .resize(STICKER_PX, STICKER_PX, { fit: 'inside', withoutEnlargement: true })
      .webp({ quality: 85 })
      .toBuffer({ resolveWithObject: true });
    const { width, pageHeight: height = info.height, pages = 1 } = info;
    const isSmall = pages === 1 && Math.max(width, height) <= THUMB_PX;
    const thumb = isSmall ? undefined : await sharp(picture).resize(THUMB_PX, THUMB_PX, { fit: 'inside' }).toBuffer();
    return { picture, thumb, width, height, animated: pages > 1 };
  } catch {
    throw new Refusal(21412, 'This picture cannot be read');
  }
}
