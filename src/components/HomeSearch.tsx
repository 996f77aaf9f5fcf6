import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { SearchEntry } from '@/ui/SearchEntry';
import { ConnectionBar } from './ConnectionBar';
import { SyncHint } from './SyncHint';
import './homeSearch.css';

/** The way to the search. What there is to say of the connection takes the place of its word: nothing moves for it. */
export function HomeSearch() {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <div className="vq-homesearch">
      <SearchEntry label={t('search')} onClick={() => pushPage('/search')} />
      <div className="vq-homesearch__state">
        <ConnectionBar />
        <SyncHint />
      </div>
    </div>
  );
}
