/*
 * Makes the demo's pictures, voice, video and PDF, puts their bytes into the object store and
 * returns message bodies that point to them. Everything goes through one inner helper that stores
 * bytes and gives back address, type and size, and pictures add an id and their dimensions.
 * Nothing is sent here; the bodies are handed to the chat scripts.
 */
import { readFile } from 'node:fs/promises';
import { newID } from '@platform/server/account/secrets';
import { storeBytes } from '@platform/server/objects/objectStore';
import type { Platform } from '@platform/server/platform';
import type { ImPicture } from '@/im/types';
import { singBirdsong, waveformOf } from './birdsong';
import { type Landscape, paintLandscape } from './landscape';
import { plainPdf } from './plainPdf';
import type { Said } from './stage';

const AVATAR_PX = 512;
const PHOTO_PX = 720;
/**
 * Has to agree with the length of `hills.mp4`, as the duration is not read from the file.
 */
const VIDEO_SECONDS = 6;
const VOICE_SECONDS = 7;

/** Puts files of our own making into the store and wraps them in the messages that carry them. */
export function createMedia(platform: Platform) {
  // The type comes from the store, the size from the bytes themselves, so callers need to state
  // neither.
  const store = async (ownerID: string, name: string, bytes: Buffer) => {
    const { key, mime } = await storeBytes(platform, bytes, { ownerID, name });
    return { url: `/object/${key}`, type: mime, size: bytes.length };
  };

  const picture = async (ownerID: string, landscape: Landscape): Promise<ImPicture> => {
    const stored = await store(ownerID, 'picture.jpg', await paintLandscape(landscape));
    return { uuid: newID(), width: landscape.width, height: landscape.height, ...stored };
  };

  // One stored file serves as source, big picture and snapshot alike. `ex` always ends up as a
  // JSON string, '{}' when nothing is given.
  const pictureMessage = async (ownerID: string, landscape: Landscape, ex: object = {}): Promise<Said> => {
    const sourcePicture = await picture(ownerID, landscape);
    const pictureElem = { sourcePicture, bigPicture: sourcePicture, snapshotPicture: sourcePicture };
    return { contentType: 102, pictureElem, ex: JSON.stringify(ex) };
  };

  return {
    avatar: async (ownerID: string, light: Landscape['light'], place: number) =>
      (await picture(ownerID, { light, place, width: AVATAR_PX, height: AVATAR_PX })).url,

    /** The address alone, for a post. */
    photo: async (ownerID: string, light: Landscape['light'], place: number) =>
      (await picture(ownerID, { light, place, width: PHOTO_PX, height: PHOTO_PX })).url,

    pictureMessage,

    /** Several pictures that are shown as one. */
    pictureGroup: (ownerID: string, landscapes: Landscape[]): Promise<Said[]> => {
      // Made once, before any picture is painted, so all members share it. `groupIndex` runs from
      // 0 to `groupTotal - 1`, and `Promise.all` keeps that order whichever picture is finished
      // first.
      const groupId = `grp_${Date.now()}_demo`;
      return Promise.all(
        landscapes.map((landscape, groupIndex) =>
          pictureMessage(ownerID, landscape, { groupId, groupTotal: landscapes.length, groupIndex }),
        ),
      );
    },

    // One constant sets both the length of the sound and the stated duration, and the waveform is
    // computed from the very bytes that are stored, so the three agree.
    voiceMessage: async (ownerID: string): Promise<Said> => {
      const wav = singBirdsong(VOICE_SECONDS);
      const { url, type, size } = await store(ownerID, 'voice.wav', wav);
      return {
        contentType: 103,
        soundElem: { uuid: newID(), sourceUrl: url, duration: VOICE_SECONDS, dataSize: size, soundType: type },
        ex: JSON.stringify({ voiceWaveform: { v: 1, data: waveformOf(wav) } }),
      };
    },

    videoMessage: async (ownerID: string): Promise<Said> => {
      // Resolved against this module's own address, so the working directory of the process does
      // not matter.
      const video = await store(ownerID, 'hills.mp4', await readFile(new URL('./hills.mp4', import.meta.url)));
      // The still is a painted landscape, not a frame of the video.
      const snapshot = await picture(ownerID, { light: 'night', place: 7, width: 640, height: 360 });
      return {
        contentType: 104,
        videoElem: {
          videoUrl: video.url,
          videoType: video.type,
          videoSize: video.size,
          duration: VIDEO_SECONDS,
          snapshotUrl: snapshot.url,
          snapshotWidth: snapshot.width,
          snapshotHeight: snapshot.height,
          snapshotType: snapshot.type,
        },
      };
    },

    pdfMessage: async (ownerID: string, fileName: string, title: string, lines: string[]): Promise<Said> => {
      const { url, type, size } = await store(ownerID, fileName, plainPdf(title, lines));
      return { contentType: 105, fileElem: { sourceUrl: url, fileName, fileSize: size, fileType: type } };
    },
  };
}

export type Media = ReturnType<typeof createMedia>;
