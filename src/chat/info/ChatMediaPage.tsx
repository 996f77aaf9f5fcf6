import { File, Inbox, Link } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { probeMediaOnFailure, useMediaExpired } from '@/chat/bubbles/saveMessageMedia';
import { openChatMediaViewer } from '@/chat/page/chatMediaViewer';
import { useConversationByID } from '@/conversations/conversationId';
import { conversationKind } from '@/conversations/conversationTexts';
import { MOBILE_NS } from '@/i18n/i18n';
import { Media } from '@/media/Media';
import { mediaKindOf } from '@/messages/messageMedia';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { chatPathOf } from '@/notifications/openChatPath';
import { useDisplayName } from '@/store/displayNames';
import { AsyncView } from '@/ui/AsyncView';
import { IconTile } from '@/ui/IconTile';
import { PagedFooter } from '@/ui/PagedFooter';
import { Skeleton } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import './chatMediaPage.css';
import type { ChatMediaItem, MediaQuery } from './chatMediaItems';
import { mediaKindByKey } from './chatMediaKinds';
import { useChatMediaPages } from './useChatMediaPages';

const EMPTY_KEYS = {
  photosVideos: 'uirChatMediaEmptyPhotosVideos',
  files: 'uirChatMediaEmptyFiles',
  links: 'uirChatMediaEmptyLinks',
} as const;

const SKELETON_CELLS = Array.from({ length: 12 }, (_, index) => index);
/** widths of title and sender */
const SKELETON_ROWS = [
  [0.6, 0.3],
  [0.45, 0.25],
  [0.7, 0.35],
  [0.5, 0.2],
  [0.55, 0.3],
  [0.4, 0.25],
] as const;

function MediaSkeleton({ isGrid }: { isGrid: boolean }) {
  if (isGrid) {
    return (
      <div className="vq-mgrid">
        {SKELETON_CELLS.map((cell) => (
          <span key={cell} className="vq-media vq-skel" />
        ))}
      </div>
    );
  }
  return (
    <div className="vq-medialist">
      {SKELETON_ROWS.map(([title, sender]) => (
        <div key={title} className="vq-lrow">
          <span className="vq-skel vq-ftile" />
          <span className="vq-lrow__main vq-medialist__lines">
            <Skeleton shape="text" width={title} />
            <Skeleton shape="text" width={sender} />
          </span>
        </div>
      ))}
    </div>
  );
}

function MediaCell({ item: { message }, onOpen }: { item: ChatMediaItem; onOpen: () => void }) {
  const { t } = useTranslation(MOBILE_NS);
  const expired = useMediaExpired(message);
  const { pictureElem, videoElem } = message;
  const kind = mediaKindOf(message);
  const thumbSrc =
    kind === 'video' ? videoElem?.snapshotUrl : pictureElem?.snapshotPicture?.url || pictureElem?.sourcePicture?.url;
  return (
    <Media
      fill
      kind={kind}
      thumbSrc={thumbSrc}
      width={pictureElem?.sourcePicture?.width || videoElem?.snapshotWidth}
      height={pictureElem?.sourcePicture?.height || videoElem?.snapshotHeight}
      expired={expired}
      label={t(kind === 'video' ? 'video' : 'picture')}
      onOpen={onOpen}
      onFailed={probeMediaOnFailure}
    />
  );
}

interface MediaRowProps {
  item: ChatMediaItem;
  isLink: boolean;
  onOpen: () => void;
}

function MediaRow({ item: { message, title }, isLink, onOpen }: MediaRowProps) {
  const { sendID, groupID, senderNickname } = message;
  const sender = useDisplayName(sendID, { groupID, copy: senderNickname });
  const Icon = isLink ? Link : File;
  return (
    <button type="button" className="vq-lrow" data-vq-role="list-row" data-testid="chat-media-row" onClick={onOpen}>
      <IconTile>
        <Icon className="vq-icon" />
      </IconTile>
      <span className="vq-lrow__main">
        <span className="vq-lrow__title">
          <span className="vq-lrow__name" data-lines={isLink ? '2' : undefined}>
            {title}
          </span>
        </span>
        <span className="vq-lrow__sub">{sender}</span>
      </span>
    </button>
  );
}

function MediaList(query: MediaQuery) {
  const { conversationID, kind } = query;
  const { status, items, isLacking, paging, loadMore } = useChatMediaPages(query);
  const isGrid = kind.key === 'photosVideos';
  const openAt = ({ id }: ChatMediaItem) => pushPage(`${chatPathOf(conversationID)}/at/${encodeURIComponent(id)}`);
  const messages = items.map(({ message }) => message);
  return (
    <AsyncView
      fill
      slot="chat-media"
      status={status}
      skeleton={<MediaSkeleton isGrid={isGrid} />}
      empty={{
        icon: <Inbox />,
        titleKey: EMPTY_KEYS[kind.key],
        descriptionKey: isLacking ? 'search.olderToCome' : undefined,
      }}
      errorTitleKey="uirChatMediaLoadFailed"
      errorDescriptionKey="networkNotStable"
      onRetry={() => void loadMore()}
    >
      <main className={isGrid ? 'vq-scroll' : 'vq-scroll vq-medialist-page'} data-testid="chat-media">
        <PagedFooter status={paging} onLoadMore={() => void loadMore()}>
          <div className={isGrid ? 'vq-mgrid' : 'vq-medialist'}>
            {items.map((item) =>
              isGrid ? (
                <MediaCell key={item.id} item={item} onOpen={() => openChatMediaViewer(messages, item.message)} />
              ) : (
                <MediaRow
                  key={`${item.id} ${item.title}`}
                  item={item}
                  isLink={kind.key === 'links'}
                  onOpen={() => openAt(item)}
                />
              ),
            )}
          </div>
        </PagedFooter>
      </main>
    </AsyncView>
  );
}

/** The pictures, files or links of one chat, the newest first. */
export default function ChatMediaPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { conversationID, kind: key } = useRouteParams();
  const { conversation } = useConversationByID(conversationID);
  const kind = mediaKindByKey(key);
  const isSaved = conversationKind(conversation) === 'saved';
  const bottom = kind.key === 'photosVideos' ? '--vrel-surface-canvas' : '--vrel-bg-page';
  useBarColors({ bottom });
  return (
    <>
      <TopBar back title={t(kind.labelKey)} />
      <MediaList key={String(isSaved)} conversationID={conversationID} kind={kind} isSaved={isSaved} />
    </>
  );
}
