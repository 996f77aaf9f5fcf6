import { createContext, useContext, useSyncExternalStore } from 'react';

interface PageState {
  /** the page on top of the current tab, with nothing leaving over it */
  active: boolean;
  /** the bottom page of a tab */
  isRoot: boolean;
}

/** Outside the tab stacks every screen is active. */
export const PageContext = createContext<PageState>({ active: true, isRoot: true });
export const usePageContext = (): PageState => useContext(PageContext);

const subscribeVisibility = (onChange: () => void) => {
  document.addEventListener('visibilitychange', onChange);
  return () => document.removeEventListener('visibilitychange', onChange);
};
const isDocumentVisible = () => document.visibilityState !== 'hidden';

/** Whether the user can see this page now: it is active and the app is in front. */
export function usePageVisible(): boolean {
  const inFront = useSyncExternalStore(subscribeVisibility, isDocumentVisible);
  return usePageContext().active && inFront;
}

/** What a path can say about the page, decoded; '' where the page's path has no such part. */
export const NO_ROUTE_PARAMS = {
  conversationID: '',
  clientMsgID: '',
  kind: '',
  packetID: '',
  requestID: '',
  type: '',
  keyword: '',
  groupID: '',
  token: '',
  userID: '',
  name: '',
  orderID: '',
  field: '',
  mode: '',
};
export type RouteParams = Readonly<typeof NO_ROUTE_PARAMS>;

interface PageRoute {
  /** the whole path of the page, with its query */
  path: string;
  params: RouteParams;
}

export const RouteContext = createContext<PageRoute>({ path: '', params: NO_ROUTE_PARAMS });

export const useRouteParams = (): RouteParams => useContext(RouteContext).params;

/** The query of the page's path. */
export const useRouteQuery = (): URLSearchParams =>
  new URLSearchParams(useContext(RouteContext).path.split('?').slice(1).join('?'));
