/**
 * Plays the other side's sound. A browser may refuse that in a page nobody has touched yet: then it is tried again
 * when the own microphone runs, and at the next touch.
 */
export function createRoomSound() {
  const player = document.createElement('audio');
  player.autoplay = true;
  player.hidden = true;

  const play = () => {
    if (!player.srcObject || !player.paused) return;
    player.play().catch(() => document.addEventListener('pointerup', play, { once: true, capture: true }));
  };

  return {
    play(track: MediaStreamTrack) {
      player.srcObject = new MediaStream([track]);
      if (!player.isConnected) document.body.append(player);
      play();
    },
    retry: play,
    stop() {
      document.removeEventListener('pointerup', play, { capture: true });
      player.srcObject = null;
      player.remove();
    },
  };
}
