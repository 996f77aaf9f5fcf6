/*
 * Lists the devices of the account and offers to remove them. The page takes one `view` from
 * `useDeviceTrust` and passes it down: the sections split it into this device and the others, and
 * each row opens a detail sheet from which a removal can start. Removals go through confirmation
 * functions, so no row changes the list by itself. While this device is under protection, a banner
 * says for how long and the removal of all others is disabled.
 */
import { Globe, MonitorSmartphone } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { DeviceEntry } from '@/api/deviceApi';
import { MOBILE_NS } from '@/i18n/i18n';
import { AsyncView } from '@/ui/AsyncView';
import { EntryRow } from '@/ui/EntryRow';
import { closeFormSheet, showFormSheet } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListRow } from '@/ui/ListRow';
import { ListSection } from '@/ui/ListSection';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { StatusTag } from '@/ui/StatusTag';
import { TopBar } from '@/ui/TopBar';
import { DeviceDetailSheet, UnboundCurrentDeviceSheet } from './DeviceSheets';
import { useProtectionCountdown } from './deviceProtection';
import { confirmDeviceRemoval, confirmOthersRemoval } from './deviceRemoval';
import { deviceCaption, devicePlatformLine, deviceTitle } from './deviceTexts';
import { type DeviceTrustView, useDeviceTrust } from './deviceTrust';
import './devices.css';

function DeviceRow({ device, view }: { device: DeviceEntry; view: DeviceTrustView }) {
  const { t } = useTranslation(MOBILE_NS);
  // Compares the objects themselves, not their ids: `device` has to be the very entry held in
  // `view.current`, and a copy would be shown as another device.
  const isCurrent = device === view.current;
  // Only 'web' gets the globe; any other kind, known or not, shares the device icon.
  const Icon = device.clientKind === 'web' ? Globe : MonitorSmartphone;
  const title = deviceTitle(device);

  // Closes the detail sheet first, so that the confirmation does not open on top of it. `enforce`
  // goes along because the confirmation is given the current mode of the device rules.
  const remove = () => {
    closeFormSheet();
    void confirmDeviceRemoval(device, view.enforce);
  };
  // The sheet is built when the row is tapped, with the device and the view of that render.
  const open = () =>
    showFormSheet({
      ariaLabel: title,
      content: (
        <DeviceDetailSheet device={device} isCurrent={isCurrent} freshHours={view.freshHours} onRemove={remove} />
      ),
    });

  return (
    <ListRow
      leading={<Icon className="vq-icon" />}
      title={title}
      meta={isCurrent && <StatusTag tone="brand" label={t('settings_devices.badge.current')} />}
      subtitle={devicePlatformLine(device)}
      caption={deviceCaption(device, t)}
      selected={isCurrent}
      onClick={open}
      testId={isCurrent ? 'device-current' : 'device-other'}
    />
  );
}

function DeviceSections({ view }: { view: DeviceTrustView }) {
  const { t } = useTranslation(MOBILE_NS);
  // Drives both the banner and the disabled state of the button that removes all others. The rows
  // stay tappable during protection.
  const { protectedNow, text: timeLeft } = useProtectionCountdown();
  const { current, others, limit, inactiveDays, enforce } = view;
  // The first section is never empty: when the view has no entry for this device, a plain row
  // stands in and opens the sheet for an unbound device. With no others, a note takes the place of
  // the list and the removal button is left out; with two others, the confirmation is given the
  // number 2.
  return (
    <div className="vq-page__pad">
      {protectedNow && <InlineNotice tone="info" text={t('settings_devices.protection.banner', { v1: timeLeft })} />}
      <ListSection title={t('settings_devices.group.current')}>
        {current ? (
          <DeviceRow device={current} view={view} />
        ) : (
          <ListRow
            leading={<MonitorSmartphone className="vq-icon" />}
            title={t('settings_devices.badge.current')}
            selected
            onClick={() =>
              showFormSheet({ ariaLabel: t('settings_devices.badge.current'), content: <UnboundCurrentDeviceSheet /> })
            }
          />
        )}
      </ListSection>
      <ListSection title={t('settings_devices.group.others')} plain={others.length === 0}>
        {others.map((device) => (
          <DeviceRow key={device.deviceID} device={device} view={view} />
        ))}
        {others.length === 0 && <p className="vq-devices__note">{t('settings_devices.empty.others')}</p>}
      </ListSection>
      {others.length > 0 && (
        <ListSection>
          <EntryRow
            destructive
            centered
            chevron={false}
            disabled={protectedNow}
            label={t('settings_devices.remove_others')}
            onClick={() => void confirmOthersRemoval(others.length)}
            testId="devices-remove-others"
          />
        </ListSection>
      )}
      {limit && inactiveDays && (
        <p className="vq-devices__note">
          {t(enforce ? 'settings_devices.footer' : 'settings_devices.footer_shadow', { v1: limit, v2: inactiveDays })}
        </p>
      )}
    </div>
  );
}

/** Every device that may sign in to the account, this one first. */
export default function SettingsDevicesPage() {
  const { t } = useTranslation(MOBILE_NS);
  // The same `refresh` serves the pull gesture and the retry button of the error view.
  const { view, isFailed, refresh } = useDeviceTrust();
  // A view that is present wins over `isFailed`, so a failed refresh does not replace a list that
  // is still held. The error shows only when there is nothing to show, and loading only when there
  // is neither a view nor a failure.
  return (
    <>
      <TopBar back title={t('settings_devices.title')} />
      <PullToRefresh onRefresh={refresh}>
        <AsyncView
          fill
          slot="devices"
          status={view ? 'data' : isFailed ? 'error' : 'loading'}
          skeleton={<SkeletonList variant="setting" count={3} card />}
          errorTitleKey="settings_devices.error.load"
          errorDescriptionKey=""
          onRetry={() => void refresh()}
        >
          {view && <DeviceSections view={view} />}
        </AsyncView>
      </PullToRefresh>
    </>
  );
}
