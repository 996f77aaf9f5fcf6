import { PencilLine } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { conversationTitle } from '@/conversations/conversationTexts';
import { groupPagePath } from '@/groups/groupPaths';
import { useGroupPicture } from '@/groups/useGroupPicture';
import { MOBILE_NS } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useGroupView } from '@/store/entityViews';
import { setGroupPicture } from '@/store/groupSettings';
import { useMyGroupNickname } from '@/store/groupViews';
import { Avatar } from '@/ui/Avatar';
import { copyWithToast } from '@/ui/copyWithToast';
import { EntryRow } from '@/ui/EntryRow';
import { CopyIcon } from '@/ui/Icons';
import { ListSection } from '@/ui/ListSection';
import { PictureButton } from '@/ui/PictureButton';
import type { ChatInfoPartProps } from './chatInfoPart';
import { hasVisibleRow, isReadonlyRow } from './chatInfoSections';
import './groupFactsSection.css';

/** The first line that says something. */
const firstAnnouncementLine = (text = ''): string =>
  text
    .trim()
    .split(/\r\n|\r|\n/, 1)[0]
    ?.trim() ?? '';

interface GroupFaceProps {
  groupID: string;
  name: string;
  faceURL: string;
}

function GroupFace({ groupID, name, faceURL }: GroupFaceProps) {
  return <Avatar id={groupID} name={name} src={faceURL} isGroup size="lg" />;
}

function EditableGroupFace(props: GroupFaceProps) {
  const { groupID, name } = props;
  const { t } = useTranslation(MOBILE_NS);
  const picture = useGroupPicture({ onUploaded: (faceURL) => setGroupPicture(groupID, faceURL) });
  return (
    <>
      <PictureButton
        label={t('uirChatInfoGroupAvatar')}
        busy={picture.busy}
        testId="chat-info-group-avatar"
        onClick={picture.pick}
      >
        <GroupFace {...props} />
      </PictureButton>
      <button
        type="button"
        className="vq-lrow__main vq-gface__name"
        aria-label={t('uirChatInfoGroupName')}
        onClick={() => pushPage(groupPagePath(groupID, 'name'))}
      >
        <span className="vq-lrow__title" data-emphasis="true">
          <span className="vq-lrow__name" data-lines="2">
            {name}
          </span>
          <PencilLine className="vq-icon vq-icon--xs vq-icon--mute" />
        </span>
      </button>
    </>
  );
}

function MyNicknameRow({ groupID }: { groupID: string }) {
  const { t } = useTranslation(MOBILE_NS);
  const { nickname } = useMyGroupNickname(groupID);
  return (
    <EntryRow
      label={t('myGroupMemberNickname')}
      value={nickname}
      onClick={() => pushPage(groupPagePath(groupID, 'my-nickname'))}
    />
  );
}

/** What the group is called, looks like and says about itself. */
export function GroupFactsSection({ conversation, sections }: ChatInfoPartProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = conversation;
  const group = useGroupView(groupID);
  const face = {
    groupID,
    name: group?.groupName.trim() || conversationTitle(conversation),
    faceURL: group?.faceURL || conversation.faceURL,
  };
  return (
    <ListSection inset="text">
      <div className="vq-lrow" data-size="lg">
        {isReadonlyRow(sections, 'groupProfile') ? (
          <>
            <GroupFace {...face} />
            <span className="vq-lrow__main">
              <span className="vq-lrow__title" data-emphasis="true">
                <span className="vq-lrow__name" data-lines="2">
                  {face.name}
                </span>
              </span>
            </span>
          </>
        ) : (
          <EditableGroupFace {...face} />
        )}
      </div>
      <EntryRow
        label={t('groupID')}
        value={<span className="vq-num">{groupID}</span>}
        chevron={false}
        trailing={<CopyIcon className="vq-icon vq-icon--xs vq-icon--mute" />}
        onClick={() => void copyWithToast(groupID)}
      />
      {group?.joined !== false && (
        // what is announced is for members
        <EntryRow
          label={t('groupAnnouncement')}
          subtitle={
            <span className="vq-gface__line vq-cut">
              {firstAnnouncementLine(group?.notification) || t('noGroupAnnouncement')}
            </span>
          }
          onClick={() => pushPage(groupPagePath(groupID, 'announcement'))}
        />
      )}
      {hasVisibleRow(sections, 'myNick') && <MyNicknameRow groupID={groupID} />}
      {hasVisibleRow(sections, 'groupPerm') && (
        <EntryRow label={t('groupManage')} onClick={() => pushPage(groupPagePath(groupID, 'manage'))} />
      )}
    </ListSection>
  );
}
