import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { isAndroidShell } from '@/base/runtime';
import { BACK_PRIORITY } from '@/mobile/shell/frame/backHandlers';
import { useDisplayName } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';
import { useReloadHold } from '@/store/reloadHold';
import { Avatar } from '@/ui/Avatar';
import { FullscreenLayer } from '@/ui/FullscreenLayer';
import { coverLayers } from '@/ui/layerStack';
import { type CallViewProps, ignoreTapsOnGoneButtons, useCallStatusTexts } from './CallParts';
import { CallScreen } from './CallScreens';
import { CallVideo, useRoomVideos } from './CallVideo';
import type { CallUi } from './callState';
import { dispatchCallCommand } from './currentCall';
import { DragFloat } from './DragFloat';
import { useCallKeepAwake } from './nativeCall';

const CALL_BARS = { top: '--vrel-call-canvas', bottom: '--vrel-call-canvas' } as const;

/**
 * The backdrop of a sheet lies over the small call, which shines through it. A tap there leads back to the call, and
 * does not close the sheet with all that was typed into it.
 */
function useTapsThroughBackdrops(dock: RefObject<HTMLElement | null>, onCommand: CallViewProps['onCommand']): void {
  useEffect(() => {
    const layers = document.getElementById('vq-overlay-root');
    const onClick = (event: MouseEvent) => {
      const { target, clientX: x, clientY: y } = event;
      const isOnBackdrop = target instanceof Element && target.matches('.vq-overlay[data-entered]:not([data-closing])');
      const box = dock.current?.firstElementChild?.getBoundingClientRect();
      if (!isOnBackdrop || !box || x < box.left || x > box.right || y < box.top || y > box.bottom) return;
      event.stopPropagation();
      onCommand({ type: 'restore' });
    };
    layers?.addEventListener('click', onClick, true);
    return () => layers?.removeEventListener('click', onClick, true);
  }, [dock, onCommand]);
}

/** The call while the person does something else in the app. */
function CallPip({ ui, name, avatarUrl, onCommand }: CallViewProps) {
  const dock = useRef<HTMLDivElement>(null);
  useTapsThroughBackdrops(dock, onCommand);
  const { status } = useCallStatusTexts(ui);
  const { remote } = useRoomVideos();
  const showsVideo = ui.phase === 'active' && ui.media.remoteCamOn;
  return (
    <div ref={dock} className="vq-call-dock">
      <DragFloat
        className="vq-call-float"
        label={name}
        vqRole="call-pip"
        offset={ui.windowOffset}
        snap="edges"
        onMove={(offset) => onCommand({ type: 'moveWindow', offset })}
        onTap={() => onCommand({ type: 'restore' })}
      >
        {showsVideo ? (
          <CallVideo video={remote} />
        ) : (
          <>
            <Avatar id={ui.peer.userID} name={name} src={avatarUrl} size="lg" />
            <span className="vq-call-float__status">{status}</span>
          </>
        )}
      </DragFloat>
    </div>
  );
}

/** The keyboard would cover half of the call. */
function useClosedKeyboard(): void {
  useEffect(() => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }, []);
}

/** iPhones show a video that fills the screen outside the page, and end that in their own way. */
type PhoneVideo = HTMLVideoElement & { webkitExitFullscreen?(): void };

/** A video of a chat would be heard in the call, and one that fills the screen would hide it. */
function usePausedVideos(): void {
  useEffect(() => {
    for (const video of document.querySelectorAll<PhoneVideo>('video')) {
      if (video.srcObject) continue;
      video.pause();
      video.webkitExitFullscreen?.();
    }
    if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
  }, []);
}

function FullCall(props: CallViewProps) {
  const { ui, onCommand } = props;
  useClosedKeyboard();
  usePausedVideos();
  // a sheet or question that is open would lie over the call, and nobody could answer it
  useLayoutEffect(() => coverLayers({ takesNew: true }), []);
  // while they still stand there
  useLayoutEffect(() => ignoreTapsOnGoneButtons, []);
  const onBack = () => {
    if (ui.phase !== 'ringingIn') onCommand({ type: 'minimize' });
  };
  return (
    <FullscreenLayer bars={CALL_BARS} backPriority={BACK_PRIORITY.call} onBack={onBack}>
      <CallScreen {...props} />
    </FullscreenLayer>
  );
}

/** Lies over the whole app, or floats above it. */
export function CallOverlay({ ui }: { ui: CallUi }) {
  const { userID, nickname, faceURL } = ui.peer;
  const user = useUserView(userID);
  const displayName = useDisplayName(userID);
  useCallKeepAwake(true);
  useReloadHold(true);
  const props: CallViewProps = {
    ui,
    name: user ? displayName : nickname || displayName,
    avatarUrl: user?.faceURL || faceURL,
    canRouteAudio: isAndroidShell,
    onCommand: dispatchCallCommand,
  };
  return ui.window === 'minimized' ? <CallPip {...props} /> : <FullCall {...props} />;
}
