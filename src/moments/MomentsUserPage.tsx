import { Images } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams, useRouteQuery } from '@/mobile/shell/frame/pageContext';
import { useUserView } from '@/store/entityViews';
import { useSelfUserID } from '@/store/useUserStore';
import { TopBar } from '@/ui/TopBar';
import { MomentFeed } from './MomentFeed';
import { useMoment, useMomentAuthor, useMomentList } from './momentsHooks';
import { userListKey } from './momentsState';
import { momentsStore } from './momentsStore';

/** Everything that one person has posted, or what came before a certain post and that one. */
export default function MomentsUserPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID } = useRouteParams();
  const listKey = userListKey(userID, useRouteQuery().get('from') ?? '');
  const list = useMomentList(listKey);
  const nickname = useMoment(list.ids[0] ?? '')?.author.nickname ?? '';
  const { name } = useMomentAuthor({ userID, nickname, faceURL: '' });
  const isKnown = useUserView(userID) !== undefined || nickname !== '';
  const isOwn = useSelfUserID() === userID;

  const title = isOwn ? t('uirMomentsMyTitle') : isKnown ? t('uirMomentsUserTitle', { name }) : undefined;
  const emptyTexts = isOwn
    ? { titleKey: 'uirMomentsSelfEmptyTitle', descriptionKey: 'uirMomentsSelfEmptyDesc' }
    : { titleKey: 'uirMomentsFriendEmptyTitle', descriptionKey: 'uirMomentsFriendEmptyDesc', values: { name } };
  return (
    <>
      <TopBar back title={title} />
      <MomentFeed
        listKey={listKey}
        list={list}
        slot="moments-user"
        isAuthorTappable={!isOwn}
        empty={{ icon: <Images className="vq-icon" />, ...emptyTexts }}
        onRefresh={() => momentsStore.refreshList(listKey)}
      />
    </>
  );
}
