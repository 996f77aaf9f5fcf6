/*
 * Lets a manager change the name of a group. The page draws the bar and waits for the group view;
 * NameEditor is mounted only once that exists, so its hooks start from a real name. The submit key
 * and the button both lead to save, which checks the text, waits for mayReplace, and then renames
 * the group and closes the page inside run.
 */
import { useTranslation } from 'react-i18next';
import { showRelationFailure } from '@/contacts/relationFailure';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { type GroupView, useGroupView } from '@/store/entityViews';
import { NAME_ERROR_KEYS } from '@/store/groupErrors';
import { renameGroup } from '@/store/groupSettings';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { TextField } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { GROUP_NAME_MAX } from './groupLimits';
import './groupNamePage.css';
import { useManagedText } from './useManagedText';
import { useRestrictedPage } from './useRestrictedPage';

function NameEditor({ group: { groupID, groupName, faceURL } }: { group: GroupView }) {
  const { t } = useTranslation(MOBILE_NS);
  const edit = useManagedText(groupID, groupName);
  const { busy, run } = useExclusive();
  const closePage = useClosePage();
  // Both conditions are needed: emptying the field changes the text, but leaves no name to save.
  const canSave = edit.isChanged && !isBlankName(edit.text);

  const save = async () => {
    // The submit key does not pass through the disabled button, so canSave is checked again. It
    // stands first so that mayReplace is not asked about a text that cannot be saved.
    if (!canSave || !(await edit.mayReplace())) return;
    await run(async () => {
      try {
        await renameGroup(groupID, edit.text);
        // Skipped when renaming throws, so the editor stays open with the typed name below the
        // message.
        closePage();
      } catch (error) {
        showRelationFailure('renaming', error, { fallback: 'saveFailed', overrides: NAME_ERROR_KEYS });
      }
    });
  };

  return (
    <div className="vq-page__pad">
      <div className="vq-gname">
        <Avatar id={groupID} name={groupName} src={faceURL} isGroup size="lg" />
        <FieldFrame band={<FieldFeedback text={t('edit_group_tips')} />}>
          <TextField
            {...edit.field}
            ariaLabel={t('edit_group_name')}
            maxLength={GROUP_NAME_MAX}
            disabled={busy}
            unit="grapheme"
            counter={false}
            clearable
            autoFocus
            enterKeyHint="done"
            onSubmit={() => void save()}
          />
        </FieldFrame>
      </div>
      <Button size="lg" block loading={busy} disabled={!canSave} onClick={() => void save()}>
        {t('save')}
      </Button>
    </div>
  );
}

/** A new name for the group. */
export default function GroupNamePage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = useRouteParams();
  // Stands above the early return because hooks must run at every render, with or without a group.
  useRestrictedPage(groupID, 'managers');
  const group = useGroupView(groupID);
  if (!group) return <TopBar back />;
  return (
    <>
      <TopBar back title={t('edit_group_name')} />
      <main className="vq-scroll" data-testid="group-name">
        <NameEditor group={group} />
      </main>
    </>
  );
}
