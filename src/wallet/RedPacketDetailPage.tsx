import { queryOptions } from '@tanstack/react-query';
import { Crown } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { PersonAvatar } from '@/components/PersonAvatar';
import { useAnswer } from '@/components/useAnswer';
import { formatDateTime } from '@/format/time';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useDisplayName } from '@/store/displayNames';
import { useSelfUserID } from '@/store/useUserStore';
import { Button } from '@/ui/Button';
import { ListRow } from '@/ui/ListRow';
import { Skeleton, SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useBottomFill } from '@/ui/useBottomFill';
import { useTexts } from '@/ui/useTexts';
import {
  loadPacketDetail,
  type PacketDetail,
  packetClosedReason,
  packetRefundAt,
  pickBestLuck,
  takePacketHandoff,
} from './packetDetail';
import './redPacketDetailPage.css';
import type { PacketClaim, RedPacket } from './walletApi';
import { formatWalletCents, useWalletCurrencyCode } from './walletCurrency';
import { walletErrorKey } from './walletErrors';

const RENEW_MS = 3000;
/** Rows after this one come in together with it. */
const STAGGERED_ROWS = 5;
const BARS = { top: '--vrel-feature-packet-red', bottom: '--vrel-bg-page' } as const;

interface ClaimRowProps {
  claim: PacketClaim;
  index: number;
  isSelf: boolean;
  isBest: boolean;
}

function ClaimRow({ claim, index, isSelf, isBest }: ClaimRowProps) {
  const t = useTexts();
  const { claimerID, claimedAt = 0 } = claim;
  const name = useDisplayName(claimerID, { copy: claim.nickname });
  return (
    <div
      className="vq-pdet__claim"
      style={{ '--vq-row': Math.min(index, STAGGERED_ROWS) } as CSSProperties}
      data-best={isBest ? 'true' : undefined}
      data-testid="packet-claim"
    >
      <ListRow
        leading={<PersonAvatar size="md" id={claimerID} name={name} copy={claim.faceURL} />}
        title={isSelf ? t('walletPacketClaimerSelf') : name}
        meta={<span className="vq-pdet__share vq-num">{formatWalletCents(claim.amountCents)}</span>}
        subtitle={claimedAt > 0 && <span className="vq-num">{formatDateTime(claimedAt)}</span>}
        trailing={
          isBest && (
            <span className="vq-pdet__best" data-testid="packet-best-luck">
              <Crown className="vq-icon vq-icon--xs" />
              {t('finance.packetBestLuck')}
            </span>
          )
        }
      />
    </div>
  );
}

/** A packet for one person has no race to tell of, only who opened it. */
function OpenedBy({ claim: { claimerID, nickname } }: { claim: PacketClaim }) {
  const t = useTexts();
  const name = useDisplayName(claimerID, { copy: nickname });
  return (
    <p className="vq-pdet__note" data-testid="packet-detail-status">
      {t('finance.packetOpenedBy', { v1: name })}
    </p>
  );
}

function StatusLine({ packet, selfID }: { packet: RedPacket; selfID: string }) {
  const t = useTexts();
  const reasonKey = packetClosedReason(packet);
  const refundAt = packetRefundAt(packet, selfID);
  if (reasonKey) {
    return (
      <p className="vq-pdet__note" data-testid="packet-detail-status">
        {t(reasonKey)}
      </p>
    );
  }
  return refundAt ? (
    <p className="vq-pdet__note" data-testid="packet-detail-refund">
      {t('uirPacketRefundAt', { v1: formatDateTime(refundAt) })}
    </p>
  ) : null;
}

function Claims({ detail, selfID }: { detail: PacketDetail; selfID: string }) {
  const t = useTexts();
  const { packet, claims } = detail;
  const best = pickBestLuck(packet, claims);
  const progress = {
    v1: packet.grabbedCount ?? 0,
    v2: packet.totalCount ?? 0,
    v3: formatWalletCents(packet.grabbedCents),
    v4: formatWalletCents(packet.totalCents),
  };
  return (
    <>
      <p className="vq-pdet__prog vq-num" data-testid="packet-detail-progress">
        {packet.scene === 'single' ? progress.v4 : t('walletPacketProgress', progress)}
      </p>
      <div data-testid="packet-claims">
        {claims.map((claim, index) => (
          <ClaimRow
            key={`${claim.claimerID} ${claim.claimedAt}`}
            claim={claim}
            index={index}
            isSelf={claim.claimerID === selfID}
            isBest={claim.claimerID === best}
          />
        ))}
        {claims.length === 0 && <p className="vq-pdet__none">{t('walletPacketNoClaims')}</p>}
      </div>
    </>
  );
}

const detailOf = (packetID: string, initialData: PacketDetail | undefined) =>
  queryOptions({
    queryKey: ['packet', packetID],
    queryFn: () => loadPacketDetail(packetID),
    initialData,
    gcTime: 0,
    // others take their shares while one looks on
    refetchInterval: ({ state }) => state.data?.packet.status === 'active' && RENEW_MS,
  });

/** Who sent a red packet, and who has what of it. */
export default function RedPacketDetailPage() {
  const t = useTexts();
  const { packetID } = useRouteParams();
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const [handoff] = useState(() => takePacketHandoff(packetID));
  const { data: detail, error, refetch } = useAnswer(detailOf(packetID, handoff?.detail));
  const selfID = useSelfUserID();
  const senderID = detail?.packet.senderID ?? '';
  const displayName = useDisplayName(senderID, { copy: detail?.senderNickname });
  const name = handoff?.senderName || displayName;
  const [gift] = detail?.packet.scene === 'single' ? detail.claims : [];
  useWalletCurrencyCode();
  useBottomFill(scroller, 'rows', BARS);

  return (
    <>
      <div className="vq-pdet__bar">
        <TopBar back title={t('uirPacketDetailTitle')} />
      </div>
      <main ref={setScroller} className="vq-scroll vq-pdet" data-vq-role="packet-detail" data-testid="packet-detail">
        <div className="vq-pdet__head" />
        {detail ? (
          <>
            <section className="vq-pdet__who">
              <PersonAvatar size="xl" id={senderID} name={name} copy={handoff?.senderFaceURL} />
              <p className="vq-pdet__from">{t('uirPacketFromSender', { v1: name })}</p>
              <p className="vq-pdet__wish">{detail.packet.blessing || t('redPacketDefaultBlessing')}</p>
              {detail.selfAmountCents >= 0 && (
                <p className="vq-pdet__amount vq-num" data-testid="packet-detail-mine">
                  {formatWalletCents(detail.selfAmountCents)}
                </p>
              )}
              {!gift ? (
                <StatusLine packet={detail.packet} selfID={selfID} />
              ) : (
                gift.claimerID !== selfID && <OpenedBy claim={gift} />
              )}
            </section>
            <Claims detail={detail} selfID={selfID} />
          </>
        ) : error ? (
          <section className="vq-pdet__who vq-pdet__failed" data-testid="packet-detail-error">
            <p>{t(walletErrorKey(error, 'walletPacketLoadFailed'))}</p>
            <Button variant="secondary" onClick={() => void refetch()}>
              {t('retry')}
            </Button>
          </section>
        ) : (
          <section data-testid="packet-detail-skeleton" aria-busy="true">
            <div className="vq-pdet__who">
              <Skeleton shape="circle" avatar="xl" />
              <Skeleton shape="text" width={0.4} />
              <Skeleton shape="text" width={0.6} />
            </div>
            <SkeletonList variant="contactSub" count={2} />
          </section>
        )}
      </main>
    </>
  );
}
