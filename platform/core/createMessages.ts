import { newMessageID } from '@platform/messageID';
import type { FileMessageFile, ImageMessageFile, SoundMessageFile, VideoMessageFile } from '@/im/sdkOperations';
import { type AtUserInfo, type CardElem, type CustomElem, type ImMessage, type ImUser, SESSION_TYPE } from '@/im/types';
import { hasLocalMedia, type MessageFiles, withLocalAddresses } from './attachments';

interface CreateParts {
  self(): ImUser;
  platformID(): number;
  /** the device's clock */
  now(): number;
  /** the server's clock */
  serverNow(): number;
  keepFiles(clientMsgID: string, files: MessageFiles): void;
  /** of a message that is not sent yet */
  filesOf(clientMsgID: string): MessageFiles | undefined;
}

/** These only build messages: nothing is stored or sent. */
export function messageCreators({ self, platformID, now, serverNow, keepFiles, filesOf }: CreateParts) {
  let lastSendTime = 0;

  function create(contentType: number, element: Partial<ImMessage>): ImMessage {
    // Pictures that are made in the same moment keep their order by it until they are sent.
    lastSendTime = Math.max(serverNow(), lastSendTime + 1);
    const { userID, nickname, faceURL } = self();
    return {
      clientMsgID: newMessageID(now()),
      serverMsgID: '',
      seq: 0,
      sendID: userID,
      recvID: '',
      groupID: '',
      sessionType: SESSION_TYPE.single,
      contentType,
      status: 1,
      isRead: false,
      sendTime: lastSendTime,
      createTime: now(),
      senderNickname: nickname,
      senderFaceUrl: faceURL,
      senderPlatformID: platformID(),
      ex: '',
      localEx: '',
      ...element,
    };
  }

  function createWithFiles(contentType: number, element: Partial<ImMessage>, files: MessageFiles): ImMessage {
    const message = create(contentType, element);
    keepFiles(message.clientMsgID, files);
    return message;
  }

  return {
    createTextMessage: (text: string) => create(101, { textElem: { content: text } }),
    createTextAtMessage: (given: { text: string; atUserIDList: string[]; atUsersInfo?: AtUserInfo[] }) =>
      create(106, {
        atTextElem: {
          text: given.text,
          atUserList: given.atUserIDList,
          atUsersInfo: given.atUsersInfo ?? [],
          isAtSelf: false,
        },
      }),
    createQuoteMessage: ({ text, message }: { text: string; message: string | ImMessage }) =>
      create(114, {
        quoteElem: { text, quoteMessage: typeof message === 'string' ? JSON.parse(message) : message },
      }),
    createCustomMessage: (given: CustomElem) =>
      create(110, {
        customElem: { data: given.data, extension: given.extension ?? '', description: given.description ?? '' },
      }),
    createCardMessage: ({ userID, nickname, faceURL, ex }: CardElem) =>
      create(108, { cardElem: { userID, nickname, faceURL, ex: ex ?? '' } }),
    createForwardMessage: ({ attachedInfoElem: _, conversationID: __, ...original }: ImMessage): ImMessage => {
      const copy = { ...original, ...create(original.contentType, { ex: original.ex }) };
      const files = hasLocalMedia(original) && filesOf(original.clientMsgID);
      if (!files) return copy;
      keepFiles(copy.clientMsgID, files);
      return withLocalAddresses(copy, files);
    },
    createMergerMessage: (given: { messageList: ImMessage[]; title: string; summaryList: string[] }) =>
      create(107, {
        mergeElem: { title: given.title, abstractList: given.summaryList, multiMessage: given.messageList },
      }),
    createImageMessageByFile: (given: Omit<ImageMessageFile, 'sourcePath'>) => {
      const { sourcePicture, bigPicture, snapshotPicture, file } = given;
      return createWithFiles(
        102,
        { pictureElem: { sourcePicture, bigPicture, snapshotPicture } },
        { main: { uuid: sourcePicture.uuid, name: file.name || 'image', file } },
      );
    },
    createVideoMessageByFile: (given: Omit<VideoMessageFile, 'videoPath' | 'snapshotPath'>) =>
      createWithFiles(
        104,
        {
          videoElem: {
            videoUrl: given.videoUrl,
            videoType: given.videoType,
            videoSize: given.videoSize,
            duration: given.duration,
            snapshotUrl: given.snapshotUrl,
            snapshotWidth: given.snapshotWidth,
            snapshotHeight: given.snapshotHeight,
            snapshotType: given.snapShotType,
          },
        },
        {
          main: { uuid: given.videoUUID, name: given.videoFile.name || 'video', file: given.videoFile },
          cover: { uuid: given.snapshotUUID, name: given.snapshotFile.name || 'cover.jpg', file: given.snapshotFile },
        },
      ),
    createSoundMessageByFile: (given: Omit<SoundMessageFile, 'soundPath'>) => {
      const { uuid, sourceUrl, dataSize, duration, soundType, file } = given;
      return createWithFiles(
        103,
        { soundElem: { uuid, sourceUrl, duration, dataSize, soundType } },
        { main: { uuid, name: file.name || `voice.${soundType}`, file } },
      );
    },
    createFileMessageByFile: (given: Omit<FileMessageFile, 'filePath'>) => {
      const { fileName, file, uuid, fileType, fileSize, sourceUrl } = given;
      return createWithFiles(
        105,
        { fileElem: { sourceUrl, fileName, fileSize, fileType } },
        { main: { uuid, name: fileName, file } },
      );
    },
  };
}
