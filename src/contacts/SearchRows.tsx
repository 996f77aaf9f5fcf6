import { Bookmark, FileText } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { openChat } from '@/conversations/openChat';
import { formatFileSize } from '@/format/fileSize';
import { formatListDay } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { groupConversationID } from '@/im/conversationIds';
import { IMSDK } from '@/im/imsdk';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { displayNameOf, knownNameOf } from '@/store/displayNames';
import { useSelfUserID } from '@/store/useUserStore';
import { useVerified } from '@/store/useVerifiedStore';
import { Avatar } from '@/ui/Avatar';
import { IconTile } from '@/ui/IconTile';
import { ListRow } from '@/ui/ListRow';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import { enterGroupChat } from './enterGroupChat';
import { openProfile } from './profilePath';
import { showRelationFailure } from './relationFailure';
import type { FriendHit, GroupHit, MessageHit } from './searchSources';
import { includesKeyword, messageHitText, messageSnippet, splitAtHit, type TextPart } from './searchText';

/** A text with the keyword in colour; what stands before it keeps its own direction. */
function HitText({ parts }: { parts: TextPart[] }) {
  return parts.map(({ text, hit }, index) => {
    const key = `${index} ${text}`;
    if (!hit) return <bdi key={key}>{text}</bdi>;
    return (
      <mark key={key} className="vq-hit" data-vq-role="search-hit">
        {text}
      </mark>
    );
  });
}

interface HitRowProps<T> {
  hit: T;
  keyword: string;
}

export function FriendHitRow({ hit, keyword }: HitRowProps<FriendHit>) {
  const { t } = useTranslation(MOBILE_NS);
  const { userID, nickname, faceURL } = hit;
  const verified = useVerified(userID);
  const name = knownNameOf({ userID }) ?? displayNameOf(hit);
  const wasFoundByNickname = nickname !== name && !includesKeyword(name, keyword) && includesKeyword(nickname, keyword);
  return (
    <ListRow
      testId="search-friend-row"
      leading={<Avatar id={userID} name={name} src={faceURL} size="md" />}
      title={<HitText parts={splitAtHit(name, keyword)} />}
      titleAdornment={verified && <VerifiedBadge />}
      subtitle={
        wasFoundByNickname && <HitText parts={splitAtHit(t('search.nicknameLine', { name: nickname }), keyword)} />
      }
      onClick={() => openProfile(userID)}
    />
  );
}

export function GroupHitRow({ hit, keyword }: HitRowProps<GroupHit>) {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID, groupName, faceURL, memberCount } = hit;
  return (
    <ListRow
      testId="search-group-row"
      conversationID={groupConversationID(groupID)}
      leading={<Avatar id={groupID} name={groupName} src={faceURL} isGroup size="md" />}
      title={<HitText parts={splitAtHit(groupName || groupID, keyword)} />}
      subtitle={t('uirChatMembers', { v1: memberCount, count: memberCount })}
      onClick={() => void enterGroupChat(groupID)}
    />
  );
}

async function openMessageHit({ conversationID, message }: MessageHit): Promise<void> {
  const isStillOnTop = noteTopPage();
  try {
    const [conversation] = (await IMSDK.getMultipleConversation([conversationID])).data;
    if (conversation && isStillOnTop()) openChat(conversation, message.clientMsgID);
  } catch (error) {
    showRelationFailure('opening a found message', error);
  }
}

export function MessageHitRow({ hit, keyword }: HitRowProps<MessageHit>) {
  const { t } = useTranslation(MOBILE_NS);
  const { conversationID, conversationName, faceURL, isGroup, avatarID, message } = hit;
  const isSaved = avatarID === useSelfUserID();
  return (
    <ListRow
      testId="search-message-row"
      conversationID={conversationID}
      leading={
        <Avatar
          id={avatarID}
          name={conversationName}
          src={faceURL}
          isGroup={isGroup}
          icon={isSaved ? <Bookmark className="vq-icon" /> : undefined}
          size="md"
        />
      }
      title={conversationName || t('unknownUser')}
      meta={formatListDay(message.sendTime)}
      subtitle={
        <span data-vq-role="search-snippet">
          <HitText parts={messageSnippet(messageHitText(message, keyword), keyword)} />
        </span>
      }
      onClick={() => void openMessageHit(hit)}
    />
  );
}

export function FileHitRow({ hit, keyword }: HitRowProps<MessageHit>) {
  const { fileElem } = hit.message;
  return (
    <ListRow
      testId="search-file-row"
      leading={
        <IconTile>
          <FileText className="vq-icon" />
        </IconTile>
      }
      title={<HitText parts={splitAtHit(fileElem?.fileName ?? '', keyword)} />}
      subtitle={[formatFileSize(fileElem?.fileSize), hit.conversationName].filter(Boolean).join(' · ')}
      onClick={() => void openMessageHit(hit)}
    />
  );
}
