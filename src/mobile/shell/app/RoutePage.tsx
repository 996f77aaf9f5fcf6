import { type ReactNode, useMemo } from 'react';
import { RouteContext, usePageContext } from '@/mobile/shell/frame/pageContext';
import { LazyScreen } from './LazyScreen';
import { PageErrorBoundary } from './PageErrorBoundary';
import { matchRoute, type RouteMatch } from './routeTable';

const NO_PROPS = {};

function RoutePage({ path, match: { page, params } }: { path: string; match: RouteMatch }) {
  const { isRoot } = usePageContext();
  const route = useMemo(() => ({ path, params }), [path, params]);
  return (
    <RouteContext value={route}>
      <PageErrorBoundary back={!isRoot}>
        <LazyScreen source={page} props={NO_PROPS} />
      </PageErrorBoundary>
    </RouteContext>
  );
}

/** The page of a stack entry; nothing for a path that leads nowhere. */
export function renderRoutePage(path: string): ReactNode {
  const match = matchRoute(path);
  return match && <RoutePage path={path} match={match} />;
}
