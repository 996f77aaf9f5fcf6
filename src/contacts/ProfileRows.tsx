import { BadgeCheck, PencilLine, Phone } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useSelfInfo } from '@/store/entityViews';
import { EntryRow } from '@/ui/EntryRow';

const BIND_PHONE_PATH = '/security_setup';

export function OrganisationRow({ orgName, onOpen }: { orgName: string; onOpen: () => void }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <EntryRow
      icon={<BadgeCheck className="vq-icon" />}
      label={t('uirVerificationProfileRow')}
      value={orgName}
      onClick={onOpen}
    />
  );
}

export function PhoneRow() {
  const { t } = useTranslation(MOBILE_NS);
  const { phoneNumber } = useSelfInfo();
  const canBind = !phoneNumber;
  return (
    <EntryRow
      icon={<Phone className="vq-icon" />}
      label={t('phoneNumber')}
      value={<span className="vq-num">{phoneNumber || t('profilePhoneUnbound')}</span>}
      chevron={canBind}
      onClick={canBind ? () => pushPage(BIND_PHONE_PATH) : undefined}
    />
  );
}

export function RemarkRow({ userID, remark }: { userID: string; remark: string }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <EntryRow
      icon={<PencilLine className="vq-icon" />}
      label={t('remark')}
      value={remark}
      onClick={() => pushPage(`/profile/${encodeURIComponent(userID)}/remark`)}
    />
  );
}
