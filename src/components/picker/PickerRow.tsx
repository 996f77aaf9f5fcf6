/*
 * Draws one item that can be picked: a tick where several may be chosen, the avatar, the name and,
 * where they apply, a verified mark and a badge. It keeps no picked state; it shows the flags it
 * is given and reports a tap with the whole item. The tick and the avatar are exported too, for
 * places that need them without the row.
 */
import { Bookmark, Check } from 'lucide-react';
import { memo } from 'react';
import { useVerified } from '@/store/useVerifiedStore';
import { Avatar, type AvatarSize } from '@/ui/Avatar';
import { ListRow } from '@/ui/ListRow';
import { StatusTag } from '@/ui/StatusTag';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import './pickerRow.css';
import type { PickerItem } from './pickerRegistry';

interface PickerCheckProps {
  checked: boolean;
  /** picked for good */
  locked?: boolean;
}

/** The round tick before what can be picked. */
export const PickerCheck = ({ checked, locked = false }: PickerCheckProps) => (
  <span
    className="vq-pick"
    data-checked={checked || locked ? 'true' : undefined}
    data-locked={locked ? 'true' : undefined}
    aria-hidden="true"
  >
    <Check className="vq-icon" />
  </span>
);

export const PickerAvatar = ({ item: { id, kind, name, faceURL }, size }: { item: PickerItem; size: AvatarSize }) => (
  <Avatar
    id={id}
    name={name}
    src={faceURL}
    size={size}
    isGroup={kind === 'group'}
    icon={kind === 'saved' ? <Bookmark className="vq-icon" /> : undefined}
  />
);

interface PickerRowProps {
  item: PickerItem;
  /** false: a tap chooses this one */
  multiSelect?: boolean;
  checked?: boolean;
  /**
   * A locked row shows a tick even when `checked` is false, and cannot be tapped.
   */
  locked?: boolean;
  onToggle: (item: PickerItem) => void;
}

export const PickerRow = memo(function PickerRow(props: PickerRowProps) {
  const { item, multiSelect = true, checked = false, locked = false, onToggle } = props;
  // A hook has to run on every render, so for a group or the saved messages it is called with
  // undefined instead of being skipped.
  const isVerified = useVerified(item.kind === 'user' ? item.id : undefined);
  return (
    <ListRow
      size="lg"
      leading={
        <>
          {multiSelect && <PickerCheck checked={checked} locked={locked} />}
          <PickerAvatar item={item} size="md" />
        </>
      }
      title={item.name}
      titleAdornment={isVerified && <VerifiedBadge />}
      meta={item.badge && <StatusTag tone="neutral" label={item.badge} />}
      disabled={locked}
      ariaChecked={multiSelect ? checked || locked : undefined}
      onClick={() => onToggle(item)}
    />
  );
});
