/*
 * Lays out a picker screen: the search, the strip of picked items, the list or what stands in its
 * place, and a confirm bar if one is wanted. It has no state of its own; the status passed in
 * decides between skeleton, error, empty block and list. An empty list and a search without
 * results are kept apart, since the first can offer to add a friend and the second cannot.
 */
import { SearchX } from 'lucide-react';
import type { ReactNode } from 'react';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { AsyncView } from '@/ui/AsyncView';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { SkeletonList } from '@/ui/Skeleton';
import { useTexts } from '@/ui/useTexts';
import './pickerShell.css';

export type PickerStatus = 'loading' | 'data' | 'empty' | 'error' | 'noMatch';

interface PickerConfirm {
  /**
   * Goes into both button texts as `v1`; at 0 both buttons are disabled, so nothing can be
   * confirmed without a pick.
   */
  count: number;
  countKey?: string;
  labelKey?: string;
  /** what is confirmed takes something away */
  danger?: boolean;
  /** makes the count a button */
  onOpenSelected?: () => void;
  onConfirm: () => void;
}

const NO_CONTACTS = {
  titleKey: 'uirEmptyContactsTitle',
  descriptionKey: 'uirEmptyContactsDesc',
  action: { labelKey: 'addFriend', onClick: () => pushPage('/contacts-add/user') },
};

interface PickerShellProps {
  search: ReactNode;
  /** between the search and the list */
  selected?: ReactNode;
  status: PickerStatus;
  /** "no contacts" with a line about them when absent */
  emptyTitleKey?: string;
  emptyDescriptionKey?: string;
  noMatchKey?: string;
  onRetry?: () => void;
  confirm?: PickerConfirm;
  /** the list */
  children: ReactNode;
}

function ConfirmBar({ confirm }: { confirm: PickerConfirm }) {
  // Without `onOpenSelected` the count stays a disabled button and serves as plain text.
  const { count, countKey = 'uirPickerSelectedCount', labelKey = 'uirPickerConfirmDone' } = confirm;
  const t = useTexts();
  return (
    <BottomBar>
      <div className="vq-pk-foot" data-vq-role="picker-confirm">
        <button
          type="button"
          className="vq-pk-count"
          data-vq="picker.selected_count"
          data-vq-role="picker-confirm-count"
          disabled={count === 0 || !confirm.onOpenSelected}
          onClick={confirm.onOpenSelected}
        >
          {t(countKey, { v1: count })}
        </button>
        <Button
          size="lg"
          variant={confirm.danger ? 'danger' : 'primary'}
          disabled={count === 0}
          onClick={confirm.onConfirm}
          vqId="picker.confirm"
        >
          {t(labelKey, { v1: count })}
        </Button>
      </div>
    </BottomBar>
  );
}

/** What every screen has on which people or chats are picked. */
export function PickerShell(props: PickerShellProps) {
  // AsyncView is given 'data' for 'noMatch', and the block about the missing results then takes
  // the place of the list inside it. The search stays above in every status, so the query can
  // still be changed.
  const { search, selected, status, noMatchKey = 'uirSearchNoResultTitle', onRetry, confirm, children } = props;
  const { emptyTitleKey, emptyDescriptionKey } = props;
  // The texts about contacts are used whole or not at all: a screen with its own title gets
  // neither their description nor the button to add a friend, and `emptyDescriptionKey` counts
  // only together with `emptyTitleKey`.
  const emptyTexts = emptyTitleKey ? { titleKey: emptyTitleKey, descriptionKey: emptyDescriptionKey } : NO_CONTACTS;
  return (
    <>
      <div className="vq-pk-search" data-vq="picker.search">
        {search}
      </div>
      {selected}
      <main className="vq-pk-list">
        <AsyncView
          fill
          slot="picker-list"
          status={status === 'noMatch' ? 'data' : status}
          skeleton={<SkeletonList variant="contact" count={6} />}
          empty={{ art: 'contacts', ...emptyTexts }}
          errorTitleKey="uirContactsLoadFailed"
          onRetry={onRetry}
        >
          {status === 'noMatch' ? (
            <EmptyBlock icon={<SearchX className="vq-icon" />} titleKey={noMatchKey} centerIn="remaining" />
          ) : (
            children
          )}
        </AsyncView>
      </main>
      {confirm && <ConfirmBar confirm={confirm} />}
    </>
  );
}
