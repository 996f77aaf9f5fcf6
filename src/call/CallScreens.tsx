/*
 * Picks the full screen that suits the phase of a call and fills the shared frame with its
 * picture, texts and buttons. `CallScreen` is the only entrance; it hands the same props on to one
 * of four screens, which send what the user does back through `onCommand`. Kept locally are merely
 * the number of cameras and the place of the small window, and both are lost when the video screen
 * goes away.
 */
import { Phone, SwitchCamera } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useHasLasted } from '@/base/useHasLasted';
import { MOBILE_NS } from '@/i18n/i18n';
import {
  CallActions,
  CallActiveControls,
  CallButton,
  CallEndButton,
  CallIconButton,
  CallMicButton,
  CallMinimizeButton,
  CallPeerBlock,
  CallSpeakerButton,
  CallSurface,
  type CallViewProps,
  UNNOTICED_MS,
  useCallStatusTexts,
} from './CallParts';
import { CallVideo, useRoomVideos } from './CallVideo';
import { DragFloat } from './DragFloat';
import { useCallPreview } from './useCallStore';

function CallIncomingScreen(props: CallViewProps) {
  const { ui, onCommand } = props;
  const { t } = useTranslation(MOBILE_NS);
  const { status, kind } = useCallStatusTexts(ui);
  // One's own camera, shown before the call is accepted. It may be missing, even for a video call.
  const preview = useCallPreview();
  // A call comes while somebody types: what they tap before they have seen it is meant for the keyboard.
  const disabled = !useHasLasted(true, UNNOTICED_MS);
  // Without a preview this is empty, and `?? undefined` below turns a null into undefined, because
  // `CallSurface` takes anything else for a picture.
  const background = preview && (
    <>
      <CallVideo stream={preview} mirror />
      <div className="vq-call__veil" />
    </>
  );
  return (
    <CallSurface
      label={kind}
      background={background ?? undefined}
      place={ui.mediaType === 'video' ? 'top' : 'center'}
      actions={
        <CallActions wide>
          <CallEndButton labelKey="uirCallDecline" disabled={disabled} onClick={() => onCommand({ type: 'reject' })} />
          <CallButton
            kind="accept"
            icon={<Phone className="vq-icon vq-icon--panel" />}
            label={t('uirCallAccept')}
            disabled={disabled}
            onClick={() => onCommand({ type: 'accept' })}
          />
        </CallActions>
      }
    >
      <CallPeerBlock {...props} status={status} />
    </CallSurface>
  );
}

/**
 * Serves every phase except `ringingIn` and `active`, hence `connecting` too. Its red button sends
 * `cancel`, not `hangUp`, as the conversation has not begun.
 */
function CallOutgoingScreen(props: CallViewProps) {
  const { ui, canRouteAudio, onCommand } = props;
  const { status, kind, reconnect } = useCallStatusTexts(ui);
  return (
    <CallSurface
      label={kind}
      topLeft={<CallMinimizeButton onCommand={onCommand} />}
      reconnect={reconnect}
      actions={
        <CallActions>
          <CallMicButton ui={ui} onCommand={onCommand} />
          {canRouteAudio && <CallSpeakerButton ui={ui} onCommand={onCommand} />}
          <CallEndButton labelKey="uirCallCancel" onClick={() => onCommand({ type: 'cancel' })} />
        </CallActions>
      }
    >
      <CallPeerBlock {...props} status={status} />
    </CallSurface>
  );
}

/**
 * Passes no background, so the other person's avatar and name fill the middle, with the running
 * time as their status.
 */
function CallVoiceScreen(props: CallViewProps) {
  const { status, kind, reconnect } = useCallStatusTexts(props.ui);
  return (
    <CallSurface
      label={kind}
      topLeft={<CallMinimizeButton onCommand={props.onCommand} />}
      reconnect={reconnect}
      actions={<CallActiveControls {...props} />}
    >
      <CallPeerBlock {...props} status={status} />
    </CallSurface>
  );
}

/** Counted anew with every change of the camera: a permission may have shown more of them. */
function useCanFlip(camOn: boolean): boolean {
  // Starts at zero, which keeps the flip button hidden until the first count is in.
  const [cameras, setCameras] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the camera's change is the reason to count
  useEffect(() => {
    // Each change of `camOn` starts a new count. The flag keeps a slow, older one from overwriting
    // the newer result, or from setting state after unmounting.
    let isCurrent = true;
    const count = async () => {
      // Inside the async function even a missing `mediaDevices` ends as a rejection, which the
      // second handler counts as no camera.
      const devices = await navigator.mediaDevices.enumerateDevices();
      return devices.filter(({ kind }) => kind === 'videoinput').length;
    };
    count().then(
      (found) => isCurrent && setCameras(found),
      () => isCurrent && setCameras(0),
    );
    return () => {
      isCurrent = false;
    };
  }, [camOn]);
  // Flipping needs a running camera and a second one to change to: one camera found gives false,
  // two give true.
  return camOn && cameras > 1;
}

/**
 * Fractions of the free area, not pixels: x 1 is the right side, y 0 the top.
 */
const TOP_RIGHT = { x: 1, y: 0 };

function CallVideoScreen(props: CallViewProps) {
  const { ui, onCommand } = props;
  const { t } = useTranslation(MOBILE_NS);
  const { status, kind, reconnect } = useCallStatusTexts(ui);
  const { local, remote } = useRoomVideos();
  const [smallOffset, setSmallOffset] = useState(TOP_RIGHT);
  const canFlip = useCanFlip(ui.media.camOn);
  // The keys make React build a new video element when the two swap places. Without them the
  // element in each place would be kept, along with the upright flag measured for the other
  // picture.
  const own = <CallVideo key="local" video={local} mirror={ui.media.frontCamera} />;
  const other = <CallVideo key="remote" video={remote} />;
  return (
    <CallSurface
      label={kind}
      background={
        <>
          {ui.smallIsRemote ? own : other}
          <div className="vq-call__shade" />
        </>
      }
      topLeft={<CallMinimizeButton onCommand={onCommand} />}
      topCenter={status}
      topRight={
        canFlip && (
          <CallIconButton
            icon={<SwitchCamera className="vq-icon" />}
            label={t('uirCallFlipCamera')}
            onClick={() => onCommand({ type: 'flipCamera' })}
          />
        )
      }
      reconnect={reconnect}
      actions={<CallActiveControls {...props} />}
    >
      <div className="vq-call__pip-area">
        <DragFloat
          className="vq-call__pip"
          label={t('uirChatVideoCall')}
          offset={smallOffset}
          snap="corners"
          onMove={setSmallOffset}
          onTap={() => onCommand({ type: 'swapVideos' })}
        >
          {ui.smallIsRemote ? other : own}
        </DragFloat>
      </div>
    </CallSurface>
  );
}

/** The full screen that belongs to the phase of the call. */
export function CallScreen(props: CallViewProps) {
  const { phase, media } = props.ui;
  if (phase === 'ringingIn') return <CallIncomingScreen {...props} />;
  // Must come before the check of the cameras, since a camera may be on long before the call is
  // active. From there on the running cameras decide, not `mediaType`: a video call with both
  // cameras off gets the voice screen.
  if (phase !== 'active') return <CallOutgoingScreen {...props} />;
  // without any picture the other one's face and name say whom one talks to
  return media.camOn || media.remoteCamOn ? <CallVideoScreen {...props} /> : <CallVoiceScreen {...props} />;
}
