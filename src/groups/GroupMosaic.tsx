/*
 * Draws the first members' avatars as one labelled image, or an icon when there are none.
 */
import { UsersRound } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Avatar } from '@/ui/Avatar';
import type { GridMember } from './MemberGrid';
import './groupMosaic.css';

const MAX_FACES = 4;

/** The picture of a group that has none: its first members share the circle. */
export function GroupMosaic({ members }: { members: readonly GridMember[] }) {
  const { t } = useTranslation();
  // Six members give four faces, a data-count of 4 and the size 'lg'; a single member gives 1 and
  // the larger 'profile' size.
  const faces = members.slice(0, MAX_FACES);
  return (
    <span className="vq-mosaic" role="img" aria-label={t('placeholder.groupAvatar')} data-count={faces.length}>
      {faces.length === 0 && <UsersRound className="vq-icon" />}
      {faces.map(({ id, name, faceURL }) => (
        <Avatar key={id} id={id} name={name} src={faceURL} size={faces.length === 1 ? 'profile' : 'lg'} />
      ))}
    </span>
  );
}
