/*
 * Shows the announcement of one group: as a text field for whoever has the groupManager flag, as
 * plain text for the others. The stored notification goes into useManagedText, which gives back
 * the field's props, the changed flag and the text to publish. Publishing waits for mayReplace,
 * then writes the text and closes the page inside run, while busy locks the field and marks the
 * button as loading. Without a group view, the bar stands above an empty main area.
 */
import { useTranslation } from 'react-i18next';
import { useUnsaved } from '@/components/useUnsaved';
import { showRelationFailure } from '@/contacts/relationFailure';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useGroupView } from '@/store/entityViews';
import { setGroupNotification } from '@/store/groupSettings';
import { useGroupRoleFlags } from '@/store/useCapabilities';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { ListSection } from '@/ui/ListSection';
import { TextField } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import './groupAnnouncementPage.css';
import { GROUP_NOTICE_MAX } from './groupLimits';
import { useManagedText } from './useManagedText';
import { useRestrictedPage } from './useRestrictedPage';

const VISIBLE_ROWS = 10;

function Announcement({ text }: { text: string }) {
  const { t } = useTranslation(MOBILE_NS);
  // Both the wording and the marks follow from this. With a text, data-empty is undefined and
  // React leaves the attribute out, so a style can go by its mere presence.
  const isEmpty = isBlankName(text);
  return (
    <ListSection>
      <p
        className="vq-gnotice"
        data-empty={isEmpty ? 'true' : undefined}
        data-testid={isEmpty ? 'announcement-empty' : 'announcement-text'}
      >
        {isEmpty ? t('noGroupAnnouncement') : text.trim()}
      </p>
    </ListSection>
  );
}

/** What the managers want everybody to know: they write it, the others read it. */
export default function GroupAnnouncementPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = useRouteParams();
  const group = useGroupView(groupID);
  const { groupManager } = useGroupRoleFlags(groupID);
  // Hooks run before the group is known, so a missing group counts as an empty notification here.
  const edit = useManagedText(groupID, group?.notification ?? '');
  const { busy, run } = useExclusive();
  const closePage = useClosePage();
  useUnsaved(edit.isChanged);
  useRestrictedPage(groupID, 'members');

  const publish = async () => {
    // Asked before run: a falsy answer ends here, with nothing written and the page still open.
    if (!(await edit.mayReplace())) return;
    await run(async () => {
      try {
        await setGroupNotification(groupID, edit.text);
        // Reached only when the write went through. If it throws, the page stays open with what
        // was typed.
        closePage();
      } catch (error) {
        showRelationFailure('publishing an announcement', error, { fallback: 'saveFailed' });
      }
    });
  };

  // The props of edit.field are spread first, so those written after them win over any of the same
  // name.
  return (
    <>
      <TopBar
        back
        title={t('groupAnnouncement')}
        action={
          groupManager
            ? { label: t('publish'), onClick: () => void publish(), loading: busy, disabled: !edit.isChanged }
            : undefined
        }
      />
      <main className="vq-scroll" data-testid="group-announcement">
        {group && (
          <div className="vq-page__pad">
            {groupManager ? (
              <FieldFrame band={<FieldFeedback text={t('groupAcPermissionTips')} />}>
                <TextField
                  {...edit.field}
                  ariaLabel={t('groupAnnouncement')}
                  placeholder={t('plsEnterGroupAc')}
                  maxLength={GROUP_NOTICE_MAX}
                  disabled={busy}
                  unit="grapheme"
                  multiline
                  maxRows={VISIBLE_ROWS}
                  autoFocus
                />
              </FieldFrame>
            ) : (
              <Announcement text={group.notification} />
            )}
          </div>
        )}
      </main>
    </>
  );
}
