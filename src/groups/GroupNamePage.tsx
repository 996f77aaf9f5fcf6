import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { showRelationFailure } from '@/contacts/relationFailure';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { type GroupView, useGroupView } from '@/store/entityViews';
import { NAME_ERROR_KEYS } from '@/store/groupErrors';
import { renameGroup } from '@/store/groupSettings';
import { useReloadHold } from '@/store/reloadHold';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { GROUP_NAME_MAX } from './groupLimits';
import './groupNamePage.css';
import { useRestrictedPage } from './useRestrictedPage';

function NameEditor({ group: { groupID, groupName, faceURL } }: { group: GroupView }) {
  const { t } = useTranslation(MOBILE_NS);
  const field = useRef<TextFieldHandle>(null);
  const [initial] = useState(groupName);
  const [typed, setTyped] = useState(groupName);
  const { busy, run } = useExclusive();
  const closePage = useClosePage();
  useReloadHold(typed !== initial);

  const save = () =>
    void run(async () => {
      const name = field.current?.getValue() ?? '';
      if (isBlankName(name)) return;
      try {
        await renameGroup(groupID, name);
        closePage();
      } catch (error) {
        showRelationFailure('renaming', error, { fallback: 'saveFailed', overrides: NAME_ERROR_KEYS });
      }
    });

  return (
    <div className="vq-page__pad">
      <div className="vq-gname">
        <Avatar id={groupID} name={groupName} src={faceURL} isGroup size="lg" />
        <FieldFrame band={<FieldFeedback text={t('edit_group_tips')} />}>
          <TextField
            ref={field}
            ariaLabel={t('edit_group_name')}
            defaultValue={initial}
            maxLength={GROUP_NAME_MAX}
            unit="grapheme"
            counter={false}
            clearable
            autoFocus
            enterKeyHint="done"
            onChange={setTyped}
            onSubmit={save}
          />
        </FieldFrame>
      </div>
      <Button size="lg" block loading={busy} disabled={isBlankName(typed)} onClick={save}>
        {t('save')}
      </Button>
    </div>
  );
}

/** A new name for the group. */
export default function GroupNamePage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = useRouteParams();
  const mayStay = useRestrictedPage(groupID, 'managers');
  const group = useGroupView(groupID);
  if (!mayStay || !group) return <TopBar back />;
  return (
    <>
      <TopBar back title={t('edit_group_name')} />
      <main className="vq-scroll" data-testid="group-name">
        <NameEditor group={group} />
      </main>
    </>
  );
}
