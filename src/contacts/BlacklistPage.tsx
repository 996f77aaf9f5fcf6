import { Ban } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { listStatusOf } from './ApplicationRow';
import { useBlackList } from './relationViews';
import { unblock } from './unblock';

/** Whom the user has blocked; a tap takes the block away. */
export default function BlacklistPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { phase, items, reload } = useBlackList();

  return (
    <>
      <TopBar back title={t('blacklist')} />
      <AsyncView
        fill
        slot="blacklist"
        status={listStatusOf(phase, items.length)}
        skeleton={<SkeletonList variant="contact" card />}
        empty={{ icon: <Ban />, titleKey: 'blacklistEmpty', descriptionKey: 'blacklistEmptyDesc' }}
        errorTitleKey="uirBlacklistLoadFailed"
        onRetry={() => void reload().catch(() => {})}
      >
        <main className="vq-scroll">
          <div className="vq-page__pad">
            <ListSection inset="avatar">
              {items.map(({ userID, name, faceURL, deleted }) => (
                <EntryRow
                  key={userID}
                  testId="blacklist-row"
                  leading={<Avatar id={userID} name={name} src={faceURL} deleted={deleted} size="md" />}
                  label={name}
                  chevron={false}
                  trailing={
                    <span className="vq-btn vq-btn--secondary vq-btn--sm">
                      <span className="vq-btn__label">{t('remove')}</span>
                    </span>
                  }
                  onClick={() => void unblock(userID)}
                />
              ))}
            </ListSection>
          </div>
        </main>
      </AsyncView>
    </>
  );
}
