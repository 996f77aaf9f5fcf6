/*
 * Opens a sheet that names the organisation behind an account, with the type of verification and
 * its date. A verifiedAt of 0 leaves the date row out.
 */
import { formatDate } from '@/format/time';
import { tMobile } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { showFormSheet } from '@/ui/feedback';
import { KeyValueRow } from '@/ui/KeyValueRow';
import { ListSection } from '@/ui/ListSection';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import './verificationCard.css';

/** Says which organisation stands behind an account. */
export function showVerificationCard({ orgName, verifiedAt }: { orgName: string; verifiedAt: number }): void {
  // The footer mentions sheet while it is still being assigned. That works because the click
  // handler reads it only when the button is pressed; reading it while the content is built would
  // throw.
  const sheet = showFormSheet({
    title: tMobile('uirVerificationCardTitle'),
    content: (
      <div className="vq-orgcard">
        <VerifiedBadge size="md" />
        <p className="vq-orgcard__name vq-cut2">{orgName}</p>
        <ListSection inset="text">
          <KeyValueRow label={tMobile('uirVerificationInfoType')} value={tMobile('uirVerificationTypeCompany')} />
          {verifiedAt > 0 && (
            <KeyValueRow label={tMobile('uirVerificationInfoDate')} value={formatDate(verifiedAt)} tabular />
          )}
        </ListSection>
        <p className="vq-orgcard__text">{tMobile('uirVerificationCardBody', { org: orgName })}</p>
      </div>
    ),
    footer: (
      <Button size="lg" variant="secondary" block onClick={() => sheet.close()}>
        {tMobile('uirVerificationCardOk')}
      </Button>
    ),
  });
}
