/*
 * Edits the remark of a friend by filling in SingleFieldEditPage. The relation to the userID in
 * the route decides whether the form appears at all: it needs to be known and to be a friendship.
 */
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { useUserView } from '@/store/entityViews';
import { setFriendRemark } from './relationOps';
import { useRelation } from './relationViews';
import { SingleFieldEditPage } from './SingleFieldEditPage';

const FRIEND_REMARK_MAX = 16;

/** The name that the user gives a friend. */
export default function SetRemarkPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID } = useRouteParams();
  const view = useUserView(userID);
  const { kind, known, remark } = useRelation(userID);
  // False while the relation is unknown, so a friend whose data is still loading is not taken for
  // a stranger.
  const isStranger = known && kind !== 'friend';
  // Has to stand above the early return, because hooks must run in the same order on each render.
  useCloseWithout(!isStranger);

  if (!known || isStranger) return null;
  return (
    <SingleFieldEditPage
      title={t('remark')}
      saved={view?.remark ?? remark ?? ''}
      maxLength={FRIEND_REMARK_MAX}
      onSave={(text) => setFriendRemark(userID, text)}
    />
  );
}
