const REPLY_MARKER = /^\[\[re:([0-9a-f]{24})\]\]/;

/** A comment that answers another one begins with the other's ID; an ID of any other form marks nothing. */
export function withReplyMarker(text: string, commentID?: string): string {
  const marker = `[[re:${commentID}]]`;
  return REPLY_MARKER.test(marker) ? marker + text : text;
}

export function parseReplyMarker(content: string): { replyToCommentID?: string; text: string } {
  const [marker = '', replyToCommentID] = REPLY_MARKER.exec(content) ?? [];
  return { replyToCommentID, text: content.slice(marker.length) };
}
