import { methods } from './methods';
import { serveRpc } from './rpcChannel';

const receive = serveRpc(methods, (message) => self.postMessage(message));
self.addEventListener('message', ({ data }) => receive(data));
