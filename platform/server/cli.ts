import { resolve } from 'node:path';
import { startPlatform } from './main';

const { PORT = '4180', DATA_DIR = 'data', DEMO_PASSWORD = '', DEVICE_ENFORCE } = process.env;

const platform = await startPlatform({
  port: Number(PORT),
  dataDir: resolve(DATA_DIR),
  appDir: resolve('dist'),
  settings: { demoPassword: DEMO_PASSWORD, enforceDevices: DEVICE_ENFORCE !== '0' },
});

console.log(`Vrelmoot is ready at ${platform.url}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void platform.close().then(() => process.exit(0)));
}
