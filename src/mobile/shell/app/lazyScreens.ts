import type { ComponentType } from 'react';
import { importWithRecovery } from '@/diagnostics/staleChunk';
import type { ScreenSource } from './LazyScreen';

type ScreenModule = Record<string, ComponentType | undefined>;

/** A page joins the app by existing: its file carries the name that the route table gives. */
const modules = import.meta.glob<ScreenModule>([
  '/src/**/*Page.tsx',
  '/src/auth/AuthFlowHost.tsx',
  '/src/auth/verification/VerificationPages.tsx',
  // Pieces of other pages, and the chats tab, which is part of the main area.
  '!/src/auth/{AuthPage,LoginPage,DeviceVerifyPage,RegisterPage,ForgotPasswordPage}.tsx',
  '!/src/**/{ResultPage,SingleFieldEditPage,AiTextEditPage,ChatsPage}.tsx',
]);

const loaders = new Map(
  Object.entries(modules).map(([path, load]) => [path.replace(/^.*\/(\w+)\.tsx$/, '$1'), load] as const),
);

/** Modules that hold two pages each. */
const SHARED_MODULES: Record<string, string> = {
  ReplyCardLanguagePage: 'ReplyLanguagePage',
  VerificationPage: 'VerificationPages',
  VerificationApplyPage: 'VerificationPages',
};

const screens = new Map<string, ComponentType>();

/** For a screen whose code came with that of another one. */
export const registerScreen = (name: string, screen: ComponentType) => void screens.set(name, screen);

const loaderOf = (name: string) => loaders.get(SHARED_MODULES[name] ?? name);

/** Whether this build holds the screen. */
export const hasScreen = (name: string): boolean => screens.has(name) || loaderOf(name) !== undefined;

async function loadScreen(name: string): Promise<ComponentType | undefined> {
  const known = screens.get(name);
  const load = loaderOf(name);
  if (known || !load) return known;
  const module = await importWithRecovery(load);
  const screen = module[name] ?? module.default;
  if (screen) screens.set(name, screen);
  return screen;
}

const sources = new Map<string, ScreenSource>();

/** The one source of the screen that is called so. */
export function screenSource(name: string): ScreenSource {
  const known = sources.get(name);
  if (known) return known;
  const source: ScreenSource = { loaded: () => screens.get(name), load: () => loadScreen(name) };
  sources.set(name, source);
  return source;
}

/** Loads the pages that are opened most, before they are; a failure shows when one is opened. */
export function preloadTabChunks(): void {
  for (const name of ['ChatPage', 'ContactsPage', 'MinePage']) loadScreen(name).catch(() => {});
}
