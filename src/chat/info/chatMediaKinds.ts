/** Which messages each page of the media browser lists. */
export const CHAT_MEDIA_KINDS = [
  { key: 'photosVideos', labelKey: 'uirChatMediaPhotosVideos', contentTypes: [102, 104] },
  { key: 'files', labelKey: 'uirChatMediaFiles', contentTypes: [105] },
  { key: 'links', labelKey: 'uirChatMediaLinks', contentTypes: [101, 106, 114] },
] as const;

export type ChatMediaKind = (typeof CHAT_MEDIA_KINDS)[number];
export type ChatMediaKey = ChatMediaKind['key'];

/** An unknown key opens the pictures. */
export const mediaKindByKey = (key: string): ChatMediaKind =>
  CHAT_MEDIA_KINDS.find((kind) => kind.key === key) ?? CHAT_MEDIA_KINDS[0];
