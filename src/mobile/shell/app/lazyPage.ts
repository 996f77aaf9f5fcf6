import type { ComponentType } from 'react';
import { importWithRecovery } from '@/diagnostics/staleChunk';
import type { ScreenSource } from './LazyScreen';

interface PageModule {
  default: ComponentType;
}

/**
 * A page whose code is fetched when it is first opened. `load` has to be a plain `() => import('…')`: the
 * recovery from a stale copy of the app reads the address from it. `pick` chooses from a module with several pages.
 */
export function lazyPage(load: () => Promise<PageModule>): ScreenSource;
export function lazyPage<Module>(load: () => Promise<Module>, pick: (module: Module) => ComponentType): ScreenSource;
export function lazyPage(
  load: () => Promise<PageModule>,
  pick = (module: PageModule): ComponentType => module.default,
): ScreenSource {
  let page: ComponentType | undefined;
  return {
    loaded: () => page,
    load: async () => {
      page ??= pick(await importWithRecovery(load));
      return page;
    },
  };
}

/** A page that comes with the main area. */
export const loadedPage = (page: ComponentType): ScreenSource => ({ loaded: () => page, load: async () => page });
