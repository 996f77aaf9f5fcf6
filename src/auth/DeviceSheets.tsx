/*
 * Shows the details of one device, or a short text for a current device that is not bound yet. The
 * detail sheet only displays what it is given and leaves the removal to onRemove; the protection
 * countdown decides whether that button can be pressed.
 */
import { useTranslation } from 'react-i18next';
import type { DeviceEntry } from '@/api/deviceApi';
import { formatDateTime } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { useProtectionCountdown } from './deviceProtection';
import { countText, deviceIdleTime, devicePlatformLine, deviceRegion, deviceTitle } from './deviceTexts';
import './devices.css';

interface DeviceDetailSheetProps {
  device: DeviceEntry;
  /**
   * The current device gets a help text in place of the button, so it cannot be removed from here.
   */
  isCurrent: boolean;
  /** how long a device counts as new */
  freshHours?: number;
  /**
   * Called straight from the button with no question in between; a confirmation is up to the
   * caller.
   */
  onRemove: () => void;
}

export function DeviceDetailSheet({ device, isCurrent, freshHours, onRemove }: DeviceDetailSheetProps) {
  const { t } = useTranslation(MOBILE_NS);
  // Read from the countdown and not from a prop, so the button can become usable while the sheet
  // is open. The reason under it appears only if freshHours is known too.
  const { protectedNow } = useProtectionCountdown();
  // An empty result leaves the whole line out instead of an empty paragraph.
  const platformLine = devicePlatformLine(device);
  return (
    <div className="vq-device">
      <h2 className="vq-device__title">{deviceTitle(device)}</h2>
      {platformLine && <p className="vq-device__line">{platformLine}</p>}
      <ul className="vq-device__facts">
        <li>{t('settings_devices.first_seen', { v1: formatDateTime(device.trustedAt) })}</li>
        <li>{t('settings_devices.last_active', { v1: deviceIdleTime(device) })}</li>
        <li>{deviceRegion(device, t)}</li>
        {device.signedOut && <li>{t('settings_devices.signed_out')}</li>}
      </ul>
      {isCurrent ? (
        <p className="vq-device__help">{t('settings_devices.current.help')}</p>
      ) : (
        <>
          <Button variant="danger" size="lg" block disabled={protectedNow} onClick={onRemove} testId="device-remove">
            {t('settings_devices.remove')}
          </Button>
          {protectedNow && freshHours !== undefined && (
            <p className="vq-device__help">{countText(t, 'settings_devices.protection.detail', freshHours)}</p>
          )}
        </>
      )}
    </div>
  );
}

/** For a device that the account does not know yet. */
export function UnboundCurrentDeviceSheet() {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <div className="vq-device">
      <h2 className="vq-device__title">{t('settings_devices.badge.current')}</h2>
      <p className="vq-device__line">{t('settings_devices.current.unbound')}</p>
      <p className="vq-device__help">{t('settings_devices.current.help')}</p>
    </div>
  );
}
