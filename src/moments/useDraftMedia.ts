import { useEffect, useRef, useState } from 'react';
import { newOperationID } from '@/base/ids';
import { tMobile } from '@/i18n/i18n';
import { MEDIA_ERROR_KEYS } from '@/media/mediaErrors';
import { pickMedia } from '@/media/pickMedia';
import { showToast } from '@/ui/feedback';
import { MOMENT_IMAGE_TYPES, MOMENT_VIDEO_TYPES, prepareMomentImage, prepareMomentVideo } from './momentMedia';
import type { DraftMedia } from './publisher';

export const DRAFT_IMAGES_MAX = 9;
/** Photos that are made ready at the same time: each takes much memory. */
const AT_ONCE = 2;

export interface DraftPicture {
  media: DraftMedia;
  /** address on this device */
  preview: string;
  /** 0 when unknown */
  width: number;
  height: number;
}

interface DraftVideo extends DraftPicture {
  cover: DraftMedia;
  /** address of the video itself */
  src: string;
  durationSec: number;
}

const draftMediaOf = (file: File): DraftMedia => ({ localID: newOperationID(), file });

/** Gives the key of a text for a picture that is not taken. */
const preparePicture = (file: File) =>
  prepareMomentImage(file).catch((error) => {
    console.warn('[moments-compose] prepare images failed', error);
    return MEDIA_ERROR_KEYS.encodeFailed;
  });

/** Addresses of files on this device, given back when the page goes. */
function useLocalAddresses() {
  const addresses = useRef<string[]>([]);
  useEffect(() => {
    const held = addresses.current;
    return () => {
      for (const address of held) URL.revokeObjectURL(address);
    };
  }, []);
  return (file: File) => {
    const address = URL.createObjectURL(file);
    addresses.current.push(address);
    return address;
  };
}

/** The pictures or the video of a post that is being written. */
export function useDraftMedia() {
  const [pictures, setPictures] = useState<readonly DraftPicture[]>([]);
  const [video, setVideo] = useState<DraftVideo>();
  /** pictures that are being made ready */
  const [pendingPictures, setPendingPictures] = useState(0);
  const [isVideoPending, setIsVideoPending] = useState(false);
  const addressOf = useLocalAddresses();

  const addPictures = async () => {
    const room = DRAFT_IMAGES_MAX - pictures.length;
    const picked = await pickMedia({
      kind: 'image',
      source: 'album',
      whitelist: MOMENT_IMAGE_TYPES,
      multiple: true,
      onChosen: (count) => setPendingPictures(Math.min(count, room)),
    });
    const files = picked.slice(0, room);
    setPendingPictures(files.length);
    const prepared: ReturnType<typeof preparePicture>[] = [];
    for (const [index, file] of files.entries()) {
      prepared.push(Promise.resolve(prepared[index - AT_ONCE]).then(() => preparePicture(file)));
    }
    let refusal: string | undefined;
    for (const pending of prepared) {
      const result = await pending;
      setPendingPictures((count) => count - 1);
      if (typeof result === 'string') refusal ??= result;
      else {
        const picture = { ...result, media: draftMediaOf(result.file), preview: addressOf(result.file) };
        setPictures((before) => [...before, picture]);
      }
    }
    if (refusal) showToast(tMobile(refusal), 'error');
  };

  const addVideo = async () => {
    const [file] = await pickMedia({ kind: 'video', source: 'album', whitelist: MOMENT_VIDEO_TYPES });
    if (!file) return;
    setIsVideoPending(true);
    try {
      const { coverFile, ...facts } = await prepareMomentVideo(file);
      setVideo({
        ...facts,
        media: draftMediaOf(file),
        src: addressOf(file),
        cover: draftMediaOf(coverFile),
        preview: addressOf(coverFile),
      });
    } catch (error) {
      showToast(tMobile(error instanceof Error ? error.message : MEDIA_ERROR_KEYS.videoUnreadable), 'error');
    } finally {
      setIsVideoPending(false);
    }
  };

  return {
    pictures,
    video,
    pendingPictures,
    isVideoPending,
    addPictures,
    addVideo,
    removePicture: ({ media }: DraftPicture) =>
      setPictures((before) => before.filter((other) => other.media !== media)),
    removeVideo: () => setVideo(undefined),
  };
}

export type DraftMediaState = ReturnType<typeof useDraftMedia>;
