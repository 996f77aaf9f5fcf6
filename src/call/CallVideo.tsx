import { VideoOff } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { NO_VIDEOS, type RoomVideo, type RoomVideos } from './room/mediaRoom';
import { useCallRoom } from './useCallStore';

/** The two cameras of the current call, as far as they run. */
export function useRoomVideos(): RoomVideos {
  const room = useCallRoom();
  const [videos, setVideos] = useState(NO_VIDEOS);
  useEffect(() => {
    if (!room) return;
    const look = () => setVideos(room.videos());
    look();
    const stop = room.listen(look);
    return () => {
      stop();
      setVideos(NO_VIDEOS);
    };
  }, [room]);
  return videos;
}

interface CallVideoProps {
  /** of the room */
  video?: RoomVideo | null;
  /** a camera that is shown to its owner only */
  stream?: MediaStream | null;
  /** as in a mirror */
  mirror?: boolean;
}

/** A camera picture without its sound, or the sign that there is none. */
export function CallVideo({ video, stream, mirror = false }: CallVideoProps) {
  const element = useRef<HTMLVideoElement>(null);
  const [isUpright, setIsUpright] = useState(false);
  useEffect(() => {
    if (!element.current) return;
    if (video) return video.attach(element.current);
    element.current.srcObject = stream ?? null;
  }, [video, stream]);
  if (!video && !stream) {
    return (
      <span className="vq-call__none">
        <VideoOff className="vq-icon" />
      </span>
    );
  }
  return (
    <video
      ref={element}
      className="vq-call__video"
      data-mirror={mirror}
      data-upright={isUpright}
      muted
      playsInline
      autoPlay
      onResize={({ currentTarget: { videoWidth, videoHeight } }) => setIsUpright(videoHeight > videoWidth)}
    />
  );
}
