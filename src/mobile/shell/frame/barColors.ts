import { useEffect } from 'react';
import { SystemBarsPlugin, VrelDevice } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { usePageContext } from './pageContext';

/** Each names the design token of a colour. */
export interface BarColorSpec {
  top: `--${string}`;
  bottom: `--${string}`;
}

type Rgb = readonly [number, number, number];

const DARK_BELOW_LUMINANCE = 0.4;

const USUAL: BarColorSpec = { top: '--vrel-surface-bar', bottom: '--vrel-surface-canvas' };
/** What the page on top has asked for. */
let pageSpec: BarColorSpec | undefined;
/** Colours of full-screen layers; the last one counts. */
let overrides: { spec: BarColorSpec }[] = [];
let appliedNames = '';
let appliedColors = '';

/** Lets the browser read the colour, in whatever form it is written. */
function parseCssColor(color: string): Rgb | null {
  const probe = document.createElement('span');
  probe.style.color = color;
  document.body.append(probe);
  const computed = getComputedStyle(probe).color;
  probe.remove();
  const [r, g, b] = (computed.match(/[\d.]+/g) ?? []).map(Number);
  return r === undefined || g === undefined || b === undefined ? null : [r, g, b];
}

function isDarkRgb(rgb: Rgb): boolean {
  const [r, g, b] = rgb.map((channel) => {
    const c = channel / 255;
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * r + 0.7152 * g + 0.0722 * b < DARK_BELOW_LUMINANCE;
}

const rgbToHex = (rgb: Rgb): string =>
  `#${rgb.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`.toUpperCase();

function setThemeColorMeta(color: string): void {
  let meta = document.head.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  if (!meta) {
    meta = document.createElement('meta');
    meta.name = 'theme-color';
    document.head.append(meta);
  }
  if (meta.content !== color) meta.content = color;
}

async function setNativeBars(top: string, bottom: string): Promise<void> {
  const topRgb = parseCssColor(top);
  const bottomRgb = parseCssColor(bottom);
  const style = (rgb: Rgb | null) => (rgb && isDarkRgb(rgb) ? 'DARK' : 'LIGHT');
  await Promise.allSettled([
    SystemBarsPlugin.setStyle({ style: style(topRgb), bar: 'StatusBar' }),
    SystemBarsPlugin.setStyle({ style: style(bottomRgb), bar: 'NavigationBar' }),
  ]);
  if (!topRgb || !bottomRgb) return;
  await VrelDevice.setBarColors({ top: rgbToHex(topRgb), bottom: rgbToHex(bottomRgb) }).catch(() => {});
}

function applyBarColors(): void {
  const { top, bottom } = overrides.at(-1)?.spec ?? pageSpec ?? USUAL;
  const names = `${top} ${bottom}`;
  if (names === appliedNames) return;
  appliedNames = names;
  const root = document.documentElement;
  root.style.setProperty('--vq-bar-top', `var(${top})`);
  root.style.setProperty('--vq-bar-bottom', `var(${bottom})`);

  const computed = getComputedStyle(root);
  const topColor = computed.getPropertyValue('--vq-bar-top').trim();
  const bottomColor = computed.getPropertyValue('--vq-bar-bottom').trim();
  const colors = `${topColor} ${bottomColor}`;
  if (colors === appliedColors) return;
  appliedColors = colors;
  if (isAndroidShell) void setNativeBars(topColor, bottomColor);
  else setThemeColorMeta(topColor);
}

/** For the frame of every page. A page's own effects run before those of its frame. */
export function useUsualBarColors(active: boolean): void {
  useEffect(() => {
    if (active) applyBarColors();
  }, [active]);
}

/** Other colours than the usual ones for the phone's own bars while this page is on top. */
export function useBarColors({ top = USUAL.top, bottom = USUAL.bottom }: Partial<BarColorSpec>): void {
  const { active } = usePageContext();
  useEffect(() => {
    if (!active) return;
    const own = { top, bottom };
    pageSpec = own;
    applyBarColors();
    return () => {
      // Applied when another page is on top: until it has slid out, this one is seen.
      if (pageSpec === own) pageSpec = undefined;
    };
  }, [active, top, bottom]);
}

/** Colours of a full-screen layer over those of the page; gives the function that takes them away. */
export function pushBarColors(spec: BarColorSpec): () => void {
  const entry = { spec };
  overrides = [...overrides, entry];
  applyBarColors();
  return () => {
    overrides = overrides.filter((other) => other !== entry);
    applyBarColors();
  };
}

/** Applies the colours, and again whenever the theme changes. */
export function startBarColors(): () => void {
  applyBarColors();
  const themeChanges = new MutationObserver(() => {
    appliedNames = '';
    appliedColors = '';
    applyBarColors();
  });
  themeChanges.observe(document.documentElement, { attributes: true, attributeFilter: ['class'] });
  return () => themeChanges.disconnect();
}
