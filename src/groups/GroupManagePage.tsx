/*
 * Lets managers set what the members of a group may do, and lets the owner start to give the group
 * away. The values come from useGroupSettings, and each switch writes through a setter of its own
 * at once, with no save step and no copy kept here. The transfer row changes nothing itself: it
 * opens the member list with "?mode=transfer", where the new owner is chosen.
 */
import { Crown } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import {
  setGroupAllowMemberAddFriend,
  setGroupDisallowLeave,
  setGroupLookMemberInfo,
  setGroupMuteAll,
  setGroupNeedVerification,
  useGroupSettings,
} from '@/store/groupSettings';
import { useGroupRoleFlags } from '@/store/useCapabilities';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { SwitchRow } from '@/ui/SwitchRow';
import { TopBar } from '@/ui/TopBar';
import { groupPagePath } from './groupPaths';
import { useRestrictedPage } from './useRestrictedPage';

/** What members of a group may do, and how one becomes a member. */
export default function GroupManagePage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = useRouteParams();
  // The result also decides what is drawn: while it is falsy, the main area stays empty, even if
  // the settings are already there.
  const mayStay = useRestrictedPage(groupID, 'managers');
  // Narrower than the 'managers' asked for above: a manager without this flag gets the switches
  // but not the transfer row.
  const { groupOwner } = useGroupRoleFlags(groupID);
  // The switches appear as soon as settings exist, but the one for noQuit stays disabled until
  // ready is true as well.
  const { ready, settings } = useGroupSettings(groupID);

  // Values go in and out without being turned round: the noQuit switch is on when noQuit is true.
  // Each onChange hands the result of its setter back to SwitchRow.
  return (
    <>
      <TopBar back title={t('groupManage')} />
      <main className="vq-scroll" data-testid="group-manage">
        {mayStay && settings && (
          <div className="vq-page__pad">
            <ListSection inset="text">
              <SwitchRow
                label={t('muteAllMember')}
                subtitle={t('muteAllMemberDesc')}
                value={settings.muteAll}
                onChange={(isOn) => setGroupMuteAll(groupID, isOn)}
              />
              <SwitchRow
                label={t('allowMemberAddFriend')}
                value={settings.allowMemberAddFriend}
                onChange={(isOn) => setGroupAllowMemberAddFriend(groupID, isOn)}
              />
              <SwitchRow
                label={t('allowLookMemberInfo')}
                value={settings.allowLookMemberInfo}
                onChange={(isOn) => setGroupLookMemberInfo(groupID, isOn)}
              />
              <SwitchRow
                label={t('noQuitGroup')}
                value={settings.noQuit}
                disabled={!ready}
                onChange={(isOn) => setGroupDisallowLeave(groupID, isOn)}
              />
              <SwitchRow
                label={t('disallowJoinGroup')}
                subtitle={t('disallowJoinGroupDesc')}
                fullSubtitle
                value={settings.needVerification}
                onChange={(isOn) => setGroupNeedVerification(groupID, isOn)}
              />
            </ListSection>
            {groupOwner && (
              <ListSection>
                <EntryRow
                  icon={<Crown className="vq-icon" />}
                  label={t('transferGroupOwnerRight')}
                  onClick={() => pushPage(`${groupPagePath(groupID, 'members')}?mode=transfer`)}
                />
              </ListSection>
            )}
          </div>
        )}
      </main>
    </>
  );
}
