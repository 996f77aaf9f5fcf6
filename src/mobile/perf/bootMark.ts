import { VqBoot } from '@/base/plugins';

interface BootMark {
  l: string;
  at: number;
}

declare global {
  /** the timeline that the page's first scripts began */
  var __vqBoot: BootMark[] | undefined;
}

/** Notes a step of the start in the page's timeline and, in the phone shell, in its boot tracer. */
export function bootMark(label: string, at: number = Date.now()): void {
  globalThis.__vqBoot?.push({ l: label, at });
  VqBoot.mark(label, at);
}
