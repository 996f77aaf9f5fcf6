import { X } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { prefersReducedMotion, readCssTime } from '@/base/cssValues';
import { delay } from '@/base/timers';
import { useLatest } from '@/base/useLatest';
import { PersonAvatar } from '@/components/PersonAvatar';
import { useDisplayName } from '@/store/displayNames';
import { useSelfUserID } from '@/store/useUserStore';
import { Button } from '@/ui/Button';
import { showToast } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { Spinner } from '@/ui/Spinner';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import { canGrabPacket, grabPacket, loadPacketDetail, type PacketDetail } from './packetDetail';
import './redPacketOpenSheet.css';
import { formatWalletCents, useWalletCurrencyCode } from './walletCurrency';
import { walletErrorKey } from './walletErrors';

interface RedPacketOpenSheetProps {
  packetID: string;
  blessing: string;
  senderID: string;
  senderName: string;
  senderFaceURL: string;
  /** on to the page of the packet */
  onLeave: (detail: PacketDetail | undefined) => void;
  onClose: () => void;
}

type Phase = 'loading' | 'ready' | 'revealing' | 'error';

const revealMs = () => readCssTime('--vrel-duration-content-reveal', 400) + readCssTime('--vrel-duration-max', 200);

/** Loads the packet, and opens it when the knob is pressed. */
function usePacketOpening({ packetID, onLeave }: RedPacketOpenSheetProps) {
  const t = useTexts();
  const selfID = useSelfUserID();
  const [phase, setPhase] = useState<Phase>('loading');
  const [detail, setDetail] = useState<PacketDetail>();
  const [errorKey, setErrorKey] = useState('walletPacketLoadFailed');
  const [amountCents, setAmountCents] = useState<number>();
  const { run } = useExclusive();
  const leave = useLatest(onLeave);

  const load = useCallback(async () => {
    try {
      const loaded = await loadPacketDetail(packetID);
      setDetail(loaded);
      return loaded;
    } catch (error) {
      const key = walletErrorKey(error, 'walletPacketLoadFailed');
      console.error('[red-packet] not loaded', packetID, key);
      setErrorKey(key);
      return undefined;
    }
  }, [packetID]);

  const begin = useCallback(async () => {
    setPhase('loading');
    const loaded = await load();
    if (!loaded) setPhase('error');
    else if (canGrabPacket(loaded, selfID)) setPhase('ready');
    else leave.current(loaded);
  }, [load, selfID]);
  useEffect(() => void begin(), [begin]);

  const grab = () =>
    run(async () => {
      const isAnimated = !prefersReducedMotion();
      if (isAnimated) setPhase('revealing');
      const revealed = isAnimated ? delay(revealMs()) : undefined;
      try {
        setAmountCents(await grabPacket(packetID));
      } catch (error) {
        console.warn('[red-packet] not opened', packetID, error);
        const renewed = await load();
        // its page says by itself that it ran out, or what one has of it when only the answer got lost
        const hasShare = (renewed?.selfAmountCents ?? -1) >= 0;
        if (renewed?.packet.status !== 'expired' && !hasShare) showToast(t(walletErrorKey(error)), 'error');
        return leave.current(renewed ?? detail);
      }
      const [renewed] = await Promise.all([load(), revealed]);
      leave.current(renewed ?? detail);
    });

  return { phase, detail, errorKey, amountCents, retry: () => void begin(), grab: () => void grab() };
}

export function RedPacketOpenSheet(props: RedPacketOpenSheetProps) {
  const { senderID, senderFaceURL, onClose } = props;
  const t = useTexts();
  const { phase, detail, errorKey, amountCents, retry, grab } = usePacketOpening(props);
  const displayName = useDisplayName(senderID, { copy: detail?.senderNickname });
  useWalletCurrencyCode();
  const name = props.senderName || displayName;
  const blessing = detail?.packet.blessing || props.blessing || t('redPacketDefaultBlessing');
  const typeKey = detail?.packet.type === 'lucky' ? 'walletPacketLucky' : 'walletPacketEqual';

  return (
    <div className="vq-popen-place">
      <div className="vq-popen" data-vq-role="packet-open" data-phase={phase}>
        {phase === 'revealing' && (
          <p className="vq-popen__amount vq-num" role="status">
            {amountCents === undefined ? <Spinner /> : formatWalletCents(amountCents)}
          </p>
        )}
        <div className="vq-popen__skin">
          <p className="vq-popen__brand">{t('wallet.packetBrand')}</p>
        </div>
        <div className="vq-popen__flap" />
        {phase === 'error' ? (
          <div className="vq-popen__face">
            <p className="vq-popen__wish">{t(errorKey)}</p>
            <Button variant="secondary" size="lg" block onClick={retry}>
              {t('retry')}
            </Button>
          </div>
        ) : (
          <>
            <div className="vq-popen__face">
              <PersonAvatar size="xl" id={senderID} name={name} copy={senderFaceURL} />
              <p className="vq-popen__from vq-cut">{t('uirPacketFromSender', { v1: name })}</p>
              <p className="vq-popen__wish vq-cut2">{blessing}</p>
              {detail?.packet.scene === 'group' && <p className="vq-popen__type">{t(typeKey)}</p>}
            </div>
            {phase === 'loading' ? (
              <span className="vq-popen__knob">
                <Spinner tone="current" />
              </span>
            ) : (
              <button
                type="button"
                className="vq-popen__knob"
                disabled={phase === 'revealing'}
                onClick={grab}
                data-testid="packet-open-knob"
              >
                {t('walletPacketOpen')}
              </button>
            )}
          </>
        )}
      </div>
      <span className="vq-popen__close" data-hidden={phase === 'revealing' ? 'true' : undefined}>
        <IconButton label={t('uirClose')} disabled={phase === 'revealing'} onClick={onClose} testId="packet-open-close">
          <X className="vq-icon" />
        </IconButton>
      </span>
    </div>
  );
}
