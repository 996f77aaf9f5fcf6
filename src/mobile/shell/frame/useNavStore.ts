import { create } from 'zustand';
import { minimizeShellApp } from '@/base/appLifecycle';
import { createEmitter } from '@/base/emitter';
import { BACK_PRIORITY, handleBack, isLayerOpen, registerBackHandler, watchBackHandlers } from './backHandlers';
import { dismissKeyboardWithin, useKeyboardStore } from './keyboardStores';
import {
  guardHistory,
  mirrorStackToHistory,
  moveHistory,
  pushHistoryEntry,
  restoreGuard,
  watchHistory,
} from './navHistory';
import type { FixedPath, PathOfPage } from './pagePaths';

export const NAV_TABS = ['chats', 'contacts', 'me'] as const;
export type NavTab = (typeof NAV_TABS)[number];
const DEFAULT_TAB: NavTab = 'chats';
const TAB_ROOT_PATHS: Record<NavTab, FixedPath> = { chats: '/chats', contacts: '/contacts', me: '/me' };

/** Ends an animation whose end event never came. */
const PAGE_ANIM_MS = 600;
const EDGE_SWIPE_PX = 30;
const EDGE_SWIPE_WINDOW_MS = 1000;
/** One layer often gives way to the next: the history stays as it is meanwhile. */
const GUARD_LINGER_MS = 500;

export interface NavEntry {
  key: string;
  path: string;
}

interface NavState {
  tab: NavTab;
  /** never empty: the first entry is the tab's root */
  stacks: Record<NavTab, NavEntry[]>;
  /** the key of the page that slides in */
  entering: string | null;
  /** the page that slides out */
  leaving: NavEntry | null;
}

let lastKey = 0;
const createEntry = (path: string): NavEntry => {
  lastKey += 1;
  return { key: `p${lastKey}`, path };
};

function decodedHash(): string {
  const hash = typeof location === 'undefined' ? '' : location.hash.slice(1);
  try {
    return decodeURIComponent(hash);
  } catch {
    return '';
  }
}

/** A reload reopens an open chat; any other page starts at its tab's root. */
export function createNavState(path: string): NavState {
  const stacks = {
    chats: [createEntry(TAB_ROOT_PATHS.chats)],
    contacts: [createEntry(TAB_ROOT_PATHS.contacts)],
    me: [createEntry(TAB_ROOT_PATHS.me)],
  };
  // the address may come from anybody: a page below the chat could be one that does not exist
  const [chat] = /^\/chat\/[^/]+/.exec(path) ?? [];
  if (chat) stacks.chats.push(createEntry(chat));
  const tab = NAV_TABS.find((candidate) => path.startsWith(TAB_ROOT_PATHS[candidate])) ?? DEFAULT_TAB;
  return { tab, stacks, entering: null, leaving: null };
}

export const useNavStore = create<NavState>()(() => createNavState(decodedHash()));

const { getState, setState } = useNavStore;
const currentStack = () => getState().stacks[getState().tab];
const withStack = (stack: NavEntry[]) => ({ stacks: { ...getState().stacks, [getState().tab]: stack } });
const pathsOf = (stack: NavEntry[]) => stack.map(({ path }) => path);

export function finishPageAnimation(key: string): void {
  const { entering, leaving } = getState();
  if (entering === key) setState({ entering: null });
  if (leaving?.key === key) setState({ leaving: null });
}

const endAnimationInTime = (key: string) => setTimeout(() => finishPageAnimation(key), PAGE_ANIM_MS);

/**
 * Notes which page is on top, for whoever waits for an answer before opening or closing something. What this gives
 * tells later whether that page is still on top; if it isn't, the user does something else by now.
 */
export function noteTopPage(): () => boolean {
  const page = currentStack().at(-1);
  return () => currentStack().at(-1) === page;
}

/** Opens a page on the current tab, also when the same path is already on top. */
export function pushPage<Path extends string>(path: PathOfPage<Path>): void {
  const entry = createEntry(path);
  const stack = [...currentStack(), entry];
  setState({ ...withStack(stack), entering: entry.key, leaving: null });
  void pushHistoryEntry(stack.length - 1, path);
  endAnimationInTime(entry.key);
}

function popToIndex(index: number, animate: boolean): boolean {
  const stack = currentStack();
  const top = stack.at(-1);
  if (!top || index < 0 || index >= stack.length - 1) return false;
  setState({ ...withStack(stack.slice(0, index + 1)), entering: null, leaving: animate ? top : null });
  if (animate) endAnimationInTime(top.key);
  return true;
}

function popPages(count: number): boolean {
  if (!popToIndex(currentStack().length - 1 - count, true)) return false;
  void moveHistory(-count);
  return true;
}

/** Closes the top page; false at the root of a tab. */
export const popPage = (): boolean => popPages(1);

/** Closes the page with this path on the current tab, also when others lie over it; those stay. */
export function closePageAt(path: string): void {
  const stack = currentStack();
  if (stack.at(-1)?.path === path) {
    popPage();
    return;
  }
  setState(withStack(stack.filter((entry) => entry.path !== path)));
  void mirrorStackToHistory(pathsOf(currentStack()));
}

/** Closes what lies over the last page with this path; false when the current tab holds none, or holds it on top. */
export const returnToPage = (path: string): boolean =>
  popPages(currentStack().length - 1 - currentStack().findLastIndex((entry) => entry.path === path));

/** Closes the top page, and with it the one right under it if that has this path. */
export const popPageWith = (below?: string): boolean =>
  popPages(below && currentStack().at(-2)?.path === below ? 2 : 1);

const reselections = createEmitter<Record<NavTab, undefined>>();

/** Calls back when the current tab is chosen again; gives the function that stops it. */
export const onTabReselect: (tab: NavTab, callback: () => void) => () => void = reselections.on;

/** Shows another tab as it was left, or takes the current one back to its root. */
export function switchTab(tab: NavTab): void {
  const { tab: current, stacks } = getState();
  if (tab !== current) {
    setState({ tab, entering: null, leaving: null });
    void mirrorStackToHistory(pathsOf(stacks[tab]));
    return;
  }
  if (popToIndex(0, false)) void mirrorStackToHistory(pathsOf(currentStack()));
  reselections.emit(tab, undefined);
}

/** How many pages each tab holds. */
export function navDepths(): Record<NavTab, number> {
  const { stacks } = getState();
  return { chats: stacks.chats.length, contacts: stacks.contacts.length, me: stacks.me.length };
}

function routeBack(): boolean {
  if (popPage()) return true;
  if (getState().tab !== DEFAULT_TAB) switchTab(DEFAULT_TAB);
  else minimizeShellApp();
  return true;
}

/** Lets the browser's "back" close what lies over a tab's root, where it would leave the app. */
function startHistoryGuard(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const update = () => {
    clearTimeout(timer);
    if (isLayerOpen() && currentStack().length === 1) void guardHistory(true);
    else timer = setTimeout(() => void guardHistory(false), GUARD_LINGER_MS);
  };
  const stops = [watchBackHandlers(update), useNavStore.subscribe(update), () => clearTimeout(timer)];
  update();
  return () => {
    for (const stop of stops) stop();
  };
}

/** Follows the browser's back and forward, and the system's edge swipe, which brings its own animation. */
export function startNavigation(): () => void {
  let edgeTouchAt = Number.NEGATIVE_INFINITY;
  const onTouchStart = (event: TouchEvent) => {
    const x = event.touches[0]?.clientX;
    if (x !== undefined && (x < EDGE_SWIPE_PX || x > window.innerWidth - EDGE_SWIPE_PX)) edgeTouchAt = Date.now();
  };

  const onHistoryMove = (index: number) => {
    const top = currentStack().length - 1;
    if (index > top) {
      // "Forward" would open a page that was closed: the stack stays as it is.
      void moveHistory(top - index);
    } else if (index < top) {
      // Where "back" hides the keyboard, the phone does it without the browser: this one, a swipe, leaves the page.
      if (!isLayerOpen() && dismissKeyboardWithin(document.body)) useKeyboardStore.setState({ open: false });
      // What lies over the page closes first; the history then stands where it stood.
      if (handleBack(BACK_PRIORITY.route)) void moveHistory(top - index);
      else popToIndex(index, Date.now() - edgeTouchAt >= EDGE_SWIPE_WINDOW_MS);
    }
  };

  void mirrorStackToHistory(pathsOf(currentStack()));
  const stopWatching = watchHistory({
    onMove: onHistoryMove,
    onLateAnswer: (index) => {
      const top = currentStack().length - 1;
      if (index !== top) void moveHistory(top - index);
    },
    onGuardLeft: () => {
      void restoreGuard();
      handleBack();
    },
  });
  const stopGuard = startHistoryGuard();
  const removeRouteBack = registerBackHandler(BACK_PRIORITY.route, routeBack);
  document.addEventListener('touchstart', onTouchStart, { capture: true, passive: true });
  return () => {
    stopWatching();
    stopGuard();
    removeRouteBack();
    document.removeEventListener('touchstart', onTouchStart, { capture: true });
  };
}
