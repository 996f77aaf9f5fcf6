import { delay } from '@/base/timers';

const BOOT_LAYER_MIN_MS = 1650;
const BOOT_LAYER_FADE_MS = 150;
const FONT_WAIT_MS = 800;

const evaluatedAt = Date.now();
let removed = false;

async function fontsReady(): Promise<void> {
  if (!document.fonts) return;
  await Promise.race([document.fonts.ready.then(() => {}).catch(() => {}), delay(FONT_WAIT_MS)]);
}

/**
 * Fades the brand layer out, once. It stays long enough to be read, unless `force` says that the start
 * has taken too long.
 */
export async function removeBootLayer({ force = false } = {}): Promise<void> {
  if (removed) return;
  removed = true;
  const shownAt = globalThis.__vqBoot?.find(({ l }) => l === 'web:boot-dom')?.at ?? evaluatedAt;
  // the clock may have been set back since then
  const shownFor = Math.max(0, Date.now() - shownAt);
  const wait = force ? 0 : Math.max(0, BOOT_LAYER_MIN_MS - shownFor);
  await Promise.all([delay(wait), fontsReady()]);
  import('@/styles/font.css').catch(() => {});
  document.documentElement.classList.add('vq-font-on');

  const layer = document.getElementById('vq-boot');
  if (!layer) return;
  layer.classList.add('vq-boot--out');
  layer.dataset.state = 'out';
  await delay(BOOT_LAYER_FADE_MS);
  layer.remove();
}
