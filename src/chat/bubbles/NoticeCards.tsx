import { ChevronRight, Copy } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { serverNow } from '@/base/serverClock';
import { formatListTime } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { customPayloadData } from '@/messages/customPayload';
import { isVerifyCodeExpired, noticeCardOf, type VerifyCodeParams } from '@/messages/noticeCard';
import { type OfficialNoticeTexts, resolveOfficialNotice } from '@/messages/noticeTexts';
import { copyWithToast } from '@/ui/copyWithToast';
import { IconButton } from '@/ui/IconButton';
import { useRedrawAt } from '@/ui/useRedrawAt';
import './noticeCards.css';

const keepMenuClosed = (event: MouseEvent) => event.preventDefault();

function VerifyCodeCard({ params }: { params: VerifyCodeParams }) {
  const { t } = useTranslation(MOBILE_NS);
  const { code, deviceName, region, requestedAt, expiresAt } = params;
  useRedrawAt(expiresAt);
  const isExpired = isVerifyCodeExpired(params, serverNow());
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the handler only keeps the browser's own menu away
    <div
      className="vq-ncard"
      data-vq-role="notice-card"
      data-expired={isExpired || undefined}
      onContextMenu={keepMenuClosed}
    >
      <p className="vq-ncard__title">{t('official.deviceVerifyCode.title')}</p>
      <p className="vq-ncard__code">
        <span data-testid="verify-code">{code}</span>
        {isExpired ? (
          <span className="vq-ncard__expired" data-testid="verify-expired">
            {t('official.deviceVerifyCode.expired')}
          </span>
        ) : (
          <IconButton label={t('officialCard.copyCode')} onClick={() => void copyWithToast(code)}>
            <Copy className="vq-icon" />
          </IconButton>
        )}
      </p>
      <p>
        {t('official.deviceVerifyCode.body', {
          v1: deviceName,
          v2: region || t('settings_devices.region.unknown'),
          v3: requestedAt > 0 ? formatListTime(requestedAt) : '',
        })}
      </p>
      <p className="vq-ncard__note">{t('official.deviceVerifyCode.note')}</p>
    </div>
  );
}

const NoticeTexts = ({ title, content }: OfficialNoticeTexts): ReactNode => (
  <>
    {title && <span className="vq-ncard__title">{title}</span>}
    <span className="vq-ncard__content">{content}</span>
  </>
);

function NoticeCard(texts: OfficialNoticeTexts) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the handler only keeps the browser's own menu away
    <div className="vq-ncard" data-vq-role="notice-card" onContextMenu={keepMenuClosed}>
      <NoticeTexts {...texts} />
    </div>
  );
}

function NoticeCardLink({ onOpen, ...texts }: OfficialNoticeTexts & { onOpen: () => void }) {
  return (
    <button
      type="button"
      className="vq-ncard"
      data-vq-role="notice-card"
      onClick={onOpen}
      onContextMenu={keepMenuClosed}
    >
      <NoticeTexts {...texts} />
      <ChevronRight className="vq-icon vq-icon--sm" />
    </button>
  );
}

/** What the official account tells: a login code, a way to a page, or just words. */
export function OfficialNotice({
  message,
  onOpenVerification,
}: {
  message: ImMessage;
  onOpenVerification?: () => void;
}) {
  const { i18n } = useTranslation();
  const notice = noticeCardOf(message);
  if (notice.card === 'verifyCode') return <VerifyCodeCard params={notice.params} />;
  const texts = resolveOfficialNotice(customPayloadData(message), i18n.language || 'en');
  if (notice.card === 'link' && onOpenVerification) return <NoticeCardLink {...texts} onOpen={onOpenVerification} />;
  return <NoticeCard {...texts} />;
}
