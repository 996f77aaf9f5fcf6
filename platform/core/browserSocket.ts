import type { Socket, SocketHandlers } from './environment';

export function openBrowserSocket(url: string, { onOpen, onText, onClose }: SocketHandlers): Socket {
  const socket = new WebSocket(url);
  socket.onopen = onOpen;
  socket.onmessage = ({ data }) => onText(String(data));
  socket.onclose = onClose;
  return {
    send(text) {
      // A text that comes too late is asked for again on the next connection.
      if (socket.readyState === WebSocket.OPEN) socket.send(text);
    },
    close: () => socket.close(),
  };
}
