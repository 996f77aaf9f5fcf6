/*
 * Collects the members, picture and name of a new group and creates it. The members start from the
 * selection kept by newEntryMenu and change through the picker; an uploaded picture leaves its URL
 * in state, and the name stays in its field until it is read through a ref. On creating, people
 * out of reach are dropped, a blank name gives way to one made of public names, and the chat opens
 * after the page has closed.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { openPicker, type PickerItem } from '@/components/picker/pickerRegistry';
import { useUnsaved } from '@/components/useUnsaved';
import { clearGroupCreateSelection, getGroupCreateSelection } from '@/contacts/newEntryMenu';
import { showRelationFailure } from '@/contacts/relationFailure';
import { openGroupConversation } from '@/conversations/openChat';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { publicNameOf } from '@/store/displayNames';
import { NAME_ERROR_KEYS } from '@/store/groupErrors';
import { findOutOfReach } from '@/store/groupOperations';
import { useReloadHold } from '@/store/reloadHold';
import { Avatar } from '@/ui/Avatar';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { ListSection } from '@/ui/ListSection';
import { PictureButton } from '@/ui/PictureButton';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { GroupMosaic } from './GroupMosaic';
import './groupCreatePage.css';
import { createGroupCreation, groupNameOfMembers } from './groupCreation';
import { GROUP_NAME_MAX } from './groupLimits';
import { tellLeftOut } from './leftOut';
import { MemberGrid } from './MemberGrid';
import { useGroupPicture } from './useGroupPicture';

/** Name, picture and members of a new group. */
export default function GroupCreatePage() {
  const { t, i18n } = useTranslation(MOBILE_NS);
  // The getter is passed, not called: React uses it for the first state only, so later changes of
  // the stored selection do not reach this page.
  const [members, setMembers] = useState<PickerItem[]>(getGroupCreateSelection);
  // Run by useState as an initializer, so one creating function serves all attempts made on this
  // page instead of a new one for each render.
  const [createGroup] = useState(createGroupCreation);
  const nameField = useRef<TextFieldHandle>(null);
  const [faceURL, setFaceURL] = useState('');
  const picture = useGroupPicture({ onUploaded: setFaceURL, fallbackKey: 'mediaPick.error.uploadFailed' });
  const { busy, run } = useExclusive();
  const closePage = useClosePage();
  // The effect does nothing but return the clearing function as its cleanup, so the selection is
  // emptied when the page goes away, not when it appears.
  useEffect(() => clearGroupCreateSelection, []);
  // Keeps the first array to compare by identity. Another array from the picker counts as a
  // change, even with the same people in it.
  const [before] = useState(members);
  useReloadHold(members.length > 0);
  useUnsaved(members !== before || faceURL !== '');

  const changeMembers = async (openSelected: boolean) => {
    const picked = await openPicker({ scene: 'createGroup', initialIDs: members.map(({ id }) => id), openSelected });
    // A falsy result leaves the members alone. An empty array is truthy, so it does empty the
    // list, and canCreate turns false.
    if (picked) setMembers(picked);
  };

  /** Everybody in the group reads it: never the names that the user gave people. */
  const nameAfter = (people: readonly PickerItem[]): string =>
    groupNameOfMembers(
      people.map(({ id }) => publicNameOf({ userID: id })),
      i18n.language,
    );
  /** Nothing when nobody of those picked can be brought in. */
  const bringTogether = async (): Promise<string | undefined> => {
    // With members A, B and C and only B out of reach, leftOut is [B], A and C are invited, and
    // tellLeftOut gets all three together with [B].
    const leftOut = await findOutOfReach(members.map(({ id }) => id));
    const invited = members.filter(({ id }) => !leftOut.includes(id));
    // Comes before the check for nobody left, so that this case is told as well.
    tellLeftOut(members, leftOut);
    if (invited.length === 0) return undefined;
    const typed = nameField.current?.getValue() ?? '';
    // The name is made of those invited, not of all members, so nobody left out turns up in it. A
    // typed name is passed on as it is, without trimming.
    const name = isBlankName(typed) ? nameAfter(invited) : typed;
    return createGroup({ name, faceURL, memberIDs: invited.map(({ id }) => id) });
  };
  // A running upload blocks creating, because faceURL does not hold the new picture yet.
  const canCreate = members.length > 0 && !picture.busy;
  const create = () => {
    // The text field calls this on submit too, where the disabled button holds nothing back.
    if (!canCreate) return;
    void run(async () => {
      try {
        const groupID = await bringTogether();
        // Without an ID no group was made and the page stays. With one, the page is closed first,
        // and a falsy answer from closePage keeps the chat from opening.
        if (!groupID || !closePage()) return;
        // Has its own catch and is not awaited: the group exists by now, so a chat that does not
        // open is logged and not shown as a failed creation.
        openGroupConversation(groupID).catch((error) => console.warn('[groups] opening the new group failed', error));
      } catch (error) {
        showRelationFailure('creating', error, { overrides: NAME_ERROR_KEYS });
      }
    });
  };

  const memberCount = t('nPerson', { v1: members.length, count: members.length });
  return (
    <>
      <TopBar back title={t('uirNewGroup')} />
      <main className="vq-scroll" data-testid="group-create">
        <div className="vq-page__pad vq-gcreate">
          <PictureButton camera label={t('avatar')} busy={picture.busy} testId="group-avatar" onClick={picture.pick}>
            {faceURL ? <Avatar isGroup src={faceURL} size="profile" /> : <GroupMosaic members={members} />}
          </PictureButton>
          <TextField
            ref={nameField}
            placeholder={t('uirGroupNameHint')}
            ariaLabel={t('uirGroupNameHint')}
            maxLength={GROUP_NAME_MAX}
            unit="grapheme"
            counter={false}
            clearable
            enterKeyHint="done"
            onSubmit={create}
          />
          {members.length > 0 ? (
            <ListSection title={t('groupMember')} titleEnd={memberCount} testId="member-count">
              <MemberGrid
                members={members}
                variant="compact"
                onAdd={() => void changeMembers(false)}
                onRemove={() => void changeMembers(true)}
              />
            </ListSection>
          ) : (
            <ListSection title={t('groupMember')} note={t('uirGroupCreateNoMember')} testId="no-member">
              <MemberGrid members={members} variant="compact" onAdd={() => void changeMembers(false)} />
            </ListSection>
          )}
        </div>
      </main>
      <BottomBar plain>
        <Button size="lg" block loading={busy} disabled={!canCreate} onClick={create}>
          {t('uirGroupCreateConfirm')}
        </Button>
      </BottomBar>
    </>
  );
}
