/*
 * Converts a draft between plain text and the JSON form, and picks the one tag that may stand
 * before a preview. The tag choice reads the draft through the same parser, so '{"text":""}'
 * counts as no draft.
 */
import type { ImConversation } from '@/im/types';

/** How the IM core's conversation holds a draft: as JSON, '' when there is none. */
export const formatDraftText = (text: string): string => (text ? JSON.stringify({ text }) : '');

export function parseDraftText(draftText: string | undefined): string {
  if (!draftText) return '';
  try {
    const { text } = JSON.parse(draftText) as { text?: unknown };
    // JSON that holds no string text is shown as written: '123' parses, has no text, and comes
    // back as '123'.
    return typeof text === 'string' ? text : draftText;
  } catch {
    return draftText;
  }
}

export type DraftTag = 'at' | 'announcement' | 'draft';

export const DRAFT_TAG_KEYS: Readonly<Record<DraftTag, string>> = {
  at: 'messageDescription.atYouPrefix',
  announcement: 'messageDescription.groupAnnouncementPrefix',
  draft: 'messageDescription.drftPrefix',
};

const NEW_ANNOUNCEMENT = 4;

/** The coloured word before a conversation's preview. */
export function draftTagOf({
  groupAtType = 0,
  draftText,
}: Partial<Pick<ImConversation, 'groupAtType' | 'draftText'>>): DraftTag | undefined {
  // The order is the priority: both kinds of mention hide the draft tag.
  if (groupAtType === NEW_ANNOUNCEMENT) return 'announcement';
  if (groupAtType > 0) return 'at';
  return parseDraftText(draftText) ? 'draft' : undefined;
}
