/*
 * Supplies the pieces that the full call screens are built from: the frame, the block about the
 * other person, the buttons and the status texts. What is shown follows from the `CallUi` and the
 * props handed in; no component here keeps state of its own. A press leaves as a `CallEvent`
 * through `onCommand`, and the look changes once a new `ui` comes back. Presses that swap what
 * lies under the finger also hand their position to `ignoreTapsAt`, so that a late second tap does
 * not hit whatever appears there.
 */
import { Mic, MicOff, Minimize2, Phone, Video, VideoOff, Volume2, VolumeOff, WifiOff } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { formatClockDuration } from '@/format/duration';
import { MOBILE_NS } from '@/i18n/i18n';
import { Avatar } from '@/ui/Avatar';
import { Spinner } from '@/ui/Spinner';
import { ignoreTapsAt } from '@/ui/secondTaps';
import './callParts.css';
import type { CallEvent } from './callEvents';
import { type CallPhase, type CallUi, isVideoCall } from './callState';

/** What every screen of a call is given. */
export interface CallViewProps {
  ui: CallUi;
  /** of the other person */
  name: string;
  avatarUrl: string;
  /** the phone can switch between loudspeaker and earpiece */
  canRouteAudio: boolean;
  onCommand(command: CallEvent): void;
}

/**
 * Phases with a spinner beside the status. `ringingOut` is left out on purpose of the layout:
 * until it is answered it has the rings instead.
 */
const LOADING_PHASES: readonly CallPhase[] = ['dialing', 'connecting'];
/** Behind an incoming video call there is one's own picture instead. */
const hasRings = ({ phase, mediaType, isAnswered }: CallUi) =>
  (phase === 'ringingOut' && !isAnswered) || (phase === 'ringingIn' && mediaType === 'audio');

/**
 * A hook, because it reads the translations, so it must be called unconditionally. `reconnect`
 * comes back undefined while the connection holds, and `CallSurface` then leaves its banner out.
 */
export function useCallStatusTexts({ phase, mediaType, isAnswered, reconnect, durationSec }: CallUi) {
  const { t } = useTranslation(MOBILE_NS);
  const isVoice = mediaType === 'audio';
  const statusOf = (): string => {
    // The default serves `dialing` as well as phases without a text of their own, such as `idle`
    // and `ended`.
    switch (phase) {
      case 'ringingIn':
        return t(isVoice ? 'uirCallIncomingVoice' : 'uirCallIncomingVideo');
      case 'ringingOut':
        // The answer can be known while the phase is still `ringingOut`; `isAnswered` then changes
        // the text and stops the rings before the phase moves on.
        return t(isAnswered ? 'uirCallConnecting' : 'uirCallRingingOut');
      case 'connecting':
        return t('uirCallConnecting');
      case 'active':
        return formatClockDuration(durationSec);
      default:
        return t('uirCallDialing');
    }
  };
  const reconnectKeys = { none: undefined, local: 'uirCallReconnecting', peer: 'uirCallPeerReconnecting' } as const;
  const reconnectKey = reconnectKeys[reconnect];
  return {
    status: statusOf(),
    kind: t(isVoice ? 'uirChatVoiceCall' : 'uirChatVideoCall'),
    reconnect: reconnectKey && t(reconnectKey),
  };
}

/** The app comes in the place of a button at the edge. */
const EDGE_TAP_MS = 1000;
/** "End" comes in the place of "Accept", and who waits for the call to begin taps late once more. */
const ACCEPT_TAP_MS = 2000;
/** What a finger does before its owner has seen the change. */
export const UNNOTICED_MS = 600;

/**
 * Takes viewport coordinates, the same system that `getBoundingClientRect` uses below, so both
 * callers of `ignoreTapsAt` speak of the same points.
 */
const ignoreNextTaps = ({ clientX: x, clientY: y }: MouseEvent, ms: number) => ignoreTapsAt({ x, y }, ms);

/** The other one may hang up while a finger is on its way to "End": below it lies the record, which calls back. */
export function ignoreTapsOnGoneButtons(): void {
  // Has to run while the buttons are still in the document: once React has removed them, there is
  // no position left to read.
  for (const button of document.querySelectorAll('.vq-call-btn__face')) {
    const { x, y, width, height } = button.getBoundingClientRect();
    // The centre of the face stands for the finger. A face at x 100 and y 700 that measures 60 by
    // 60 gives the point 130, 730.
    ignoreTapsAt({ x: x + width / 2, y: y + height / 2 }, UNNOTICED_MS);
  }
}

interface CallButtonProps {
  icon: ReactNode;
  label: string;
  /**
   * `accept` and `danger` both set `data-danger` to true, so styles can tell them apart by
   * `data-kind` only.
   */
  kind?: 'neutral' | 'accept' | 'danger';
  /**
   * Only for buttons that switch something. Left undefined, it also leaves out `aria-pressed`, and
   * a screen reader announces a plain button.
   */
  on?: boolean;
  disabled?: boolean;
  onClick(): void;
}

export function CallButton({ icon, label, kind = 'neutral', on, disabled, onClick }: CallButtonProps) {
  const press = (event: MouseEvent) => {
    // Done before `onClick`, since the command may already change the screen. The other kinds
    // register nothing here; for an end that comes from elsewhere there is
    // `ignoreTapsOnGoneButtons`.
    if (kind === 'accept') ignoreNextTaps(event, ACCEPT_TAP_MS);
    onClick();
  };
  return (
    <button
      type="button"
      className="vq-call-btn"
      data-kind={kind}
      data-danger={kind !== 'neutral'}
      data-on={on ? 'true' : undefined}
      aria-pressed={kind === 'neutral' ? on : undefined}
      disabled={disabled}
      onClick={press}
    >
      <span className="vq-call-btn__face">{icon}</span>
      <span className="vq-call-btn__label">{label}</span>
    </button>
  );
}

export const CallActions = ({ children, wide = false }: { children: ReactNode; wide?: boolean }) => (
  <div className="vq-call-actions" data-wide={wide}>
    {children}
  </div>
);

/**
 * The label is not visible here and serves as the accessible name. Unlike `CallButton`, every
 * press registers its position, whatever the button does.
 */
export function CallIconButton({ icon, label, onClick }: Pick<CallButtonProps, 'icon' | 'label' | 'onClick'>) {
  const press = (event: MouseEvent) => {
    ignoreNextTaps(event, EDGE_TAP_MS);
    onClick();
  };
  return (
    <button type="button" className="vq-call-iconbtn" aria-label={label} onClick={press}>
      {icon}
    </button>
  );
}

/** Who the call is with, and how it stands. */
export function CallPeerBlock({ ui, name, avatarUrl, status }: CallViewProps & { status: string }) {
  // `peer` only lends its id to the avatar; the name and picture shown are the ones from the
  // props.
  const { phase, peer } = ui;
  return (
    <div className="vq-call-peer">
      {hasRings(ui) && (
        <span className="vq-call__rings" aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
      )}
      <Avatar id={peer.userID} name={name} src={avatarUrl} size="call" />
      <p className="vq-call-peer__name vq-cut">{name}</p>
      <p className="vq-call-peer__status" data-emphasis={phase === 'active'} data-vq-role="call-status">
        {LOADING_PHASES.includes(phase) && <Spinner size="sm" tone="contrast" />}
        <span>{status}</span>
      </p>
    </div>
  );
}

interface CallSurfaceProps {
  /**
   * Names the section for screen readers and is also the heading, unless `topCenter` replaces it.
   */
  label: string;
  /** behind everything: a picture */
  background?: ReactNode;
  topLeft?: ReactNode;
  /** by default the label */
  topCenter?: ReactNode;
  topRight?: ReactNode;
  reconnect?: string;
  /** "top" leaves the middle to the picture */
  place?: 'center' | 'top';
  children?: ReactNode;
  actions: ReactNode;
}

/** The frame of every full screen of a call. */
export function CallSurface(props: CallSurfaceProps) {
  // `data-video` compares `background` with undefined, so a null would count as a picture. Callers
  // without a picture have to pass undefined.
  const { label, background, topLeft, topCenter, topRight, reconnect, place = 'center', children, actions } = props;
  return (
    <section className="vq-call" aria-label={label} data-testid="call-surface" data-video={background !== undefined}>
      {background}
      <div className="vq-call__col">
        <header className="vq-call__top">
          <span>{topLeft}</span>
          <span className="vq-call__kind vq-num">{topCenter ?? label}</span>
          <span>{topRight}</span>
        </header>
        {reconnect && (
          <p className="vq-call-reconnect" role="status">
            <WifiOff className="vq-icon vq-icon--xs" />
            <span>{reconnect}</span>
          </p>
        )}
        <div className="vq-call__body" data-place={place}>
          {children}
        </div>
        {actions}
      </div>
    </section>
  );
}

type ControlProps = Pick<CallViewProps, 'ui' | 'onCommand'>;

/**
 * The button counts as pressed while the microphone is off, and its label names what a press will
 * do. With `micOn` true it reads "mute" and is not pressed.
 */
export function CallMicButton({ ui, onCommand }: ControlProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { micOn } = ui.media;
  const Icon = micOn ? Mic : MicOff;
  return (
    <CallButton
      icon={<Icon className="vq-icon vq-icon--panel" />}
      label={t(micOn ? 'uirCallMute' : 'uirCallUnmute')}
      on={!micOn}
      onClick={() => onCommand({ type: 'toggleMic' })}
    />
  );
}

/**
 * Here pressed means that the loudspeaker is on, the reverse of the microphone button, where
 * pressed means off. Callers render it only where the sound can be routed.
 */
export function CallSpeakerButton({ ui, onCommand }: ControlProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { speakerOn } = ui.media;
  const Icon = speakerOn ? Volume2 : VolumeOff;
  return (
    <CallButton
      icon={<Icon className="vq-icon vq-icon--panel" />}
      label={t(speakerOn ? 'uirCallEarpiece' : 'uirCallSpeaker')}
      on={speakerOn}
      onClick={() => onCommand({ type: 'toggleSpeaker' })}
    />
  );
}

export function CallMinimizeButton({ onCommand }: Pick<ControlProps, 'onCommand'>) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <CallIconButton
      icon={<Minimize2 className="vq-icon" />}
      label={t('uirCallMinimize')}
      onClick={() => onCommand({ type: 'minimize' })}
    />
  );
}

interface EndButtonProps {
  /**
   * Chooses the wording alone. Which event is sent depends on the caller's `onClick`, so the two
   * have to be kept in step.
   */
  labelKey: 'uirCallDecline' | 'uirCallCancel' | 'uirCallHangUp';
  disabled?: boolean;
  onClick(): void;
}

export function CallEndButton({ labelKey, disabled, onClick }: EndButtonProps) {
  const { t } = useTranslation(MOBILE_NS);
  const icon = <Phone className="vq-icon vq-icon--panel" />;
  return <CallButton kind="danger" icon={icon} label={t(labelKey)} disabled={disabled} onClick={onClick} />;
}

export function CallActiveControls({ ui, canRouteAudio, onCommand }: CallViewProps) {
  const { t } = useTranslation(MOBILE_NS);
  const isVideo = isVideoCall(ui);
  const { camOn } = ui.media;
  // The crossed-out camera appears only in a video call whose camera is off. In a voice call the
  // plain camera is an offer: with `camOn` false the label reads "video on" and the press sends
  // `upgradeToVideo` instead of `toggleCamera`.
  const CameraIcon = isVideo && !camOn ? VideoOff : Video;
  return (
    <CallActions>
      <CallMicButton ui={ui} onCommand={onCommand} />
      {canRouteAudio && <CallSpeakerButton ui={ui} onCommand={onCommand} />}
      <CallButton
        icon={<CameraIcon className="vq-icon vq-icon--panel" />}
        label={t(camOn ? 'uirCallVideoOff' : 'uirCallVideoOn')}
        onClick={() => onCommand({ type: isVideo ? 'toggleCamera' : 'upgradeToVideo' })}
      />
      <CallEndButton labelKey="uirCallHangUp" onClick={() => onCommand({ type: 'hangUp' })} />
    </CallActions>
  );
}
