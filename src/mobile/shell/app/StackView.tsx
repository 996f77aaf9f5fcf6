import { type MouseEvent, type ReactNode, useMemo } from 'react';
import { useUsualBarColors } from '@/mobile/shell/frame/barColors';
import { PageContext } from '@/mobile/shell/frame/pageContext';
import {
  finishPageAnimation,
  NAV_TABS,
  type NavEntry,
  type NavTab,
  useNavStore,
} from '@/mobile/shell/frame/useNavStore';
import './stackView.css';
import { usePageFocus } from './usePageFocus';

type PageRenderer = (path: string) => ReactNode;

interface PageLayerProps {
  entry: NavEntry;
  renderPage: PageRenderer;
  isRoot: boolean;
  visible: boolean;
  active: boolean;
  /** seen below a page that slides in */
  under: boolean;
  anim?: 'enter' | 'leave';
}

function PageLayer({ entry: { key, path }, renderPage, isRoot, visible, active, under, anim }: PageLayerProps) {
  const content = useMemo(() => renderPage(path), [renderPage, path]);
  const context = useMemo(() => ({ active, isRoot }), [active, isRoot]);
  const focus = usePageFocus(active && !anim);
  useUsualBarColors(active);
  return (
    <section
      {...focus}
      className={anim ? `vq-page vq-page--${anim}` : 'vq-page'}
      data-vq-role="page"
      data-anim={anim}
      data-under={under || undefined}
      data-visible={visible}
      data-path={path}
      data-vq-root={isRoot || undefined}
      aria-hidden={!visible || undefined}
      inert={!visible}
      onAnimationEnd={(event) => {
        if (event.target === event.currentTarget) finishPageAnimation(key);
      }}
    >
      <PageContext value={context}>{content}</PageContext>
    </section>
  );
}

/** A tap during the animation must not take the focus from a field of the page that comes in. */
function keepFocus(event: MouseEvent): void {
  const { target } = event;
  if (target instanceof Element && target.closest('input, textarea, select, [contenteditable]')) return;
  event.preventDefault();
}

/** The tabs' pages, each on top of the one that opened it. */
export function StackView({ renderPage, tabBar }: { renderPage: PageRenderer; tabBar: ReactNode }) {
  const { tab, stacks, entering, leaving } = useNavStore();
  const currentTop = stacks[tab].length - 1;
  const underIndex = stacks[tab][currentTop]?.key === entering ? currentTop - 1 : -1;

  const layerOf = (owner: NavTab, entry: NavEntry, index: number) => {
    const isTop = owner === tab && index === currentTop;
    const under = owner === tab && index === underIndex;
    return (
      <PageLayer
        key={entry.key}
        entry={entry}
        renderPage={renderPage}
        isRoot={index === 0}
        visible={isTop || under}
        active={isTop && !leaving}
        under={under}
        anim={entry.key === entering ? 'enter' : undefined}
      />
    );
  };

  /** The page that leaves keeps its place among the others, or the browser would reset its scroll position. */
  const leavingLayer = leaving && (
    <PageLayer
      key={leaving.key}
      entry={leaving}
      renderPage={renderPage}
      isRoot={false}
      visible
      active={false}
      under={false}
      anim="leave"
    />
  );
  const rootsVisible = currentTop === 0 || underIndex === 0;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only holds back what comes during an animation
    <div className="vq-stack" onMouseDown={entering ? keepFocus : undefined}>
      <div className="vq-stack__roots" data-vq-role="stack-roots" data-visible={rootsVisible} inert={!rootsVisible}>
        <div className="vq-stack__area">
          {NAV_TABS.map((owner) => stacks[owner].slice(0, 1).map((entry) => layerOf(owner, entry, 0)))}
        </div>
        {tabBar}
      </div>
      {NAV_TABS.flatMap((owner) => [
        ...stacks[owner].slice(1).map((entry, index) => layerOf(owner, entry, index + 1)),
        owner === tab && leavingLayer,
      ])}
    </div>
  );
}
