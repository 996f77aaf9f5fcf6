import { useUserView } from '@/store/entityViews';
import { Avatar, type AvatarSize } from '@/ui/Avatar';

interface PersonAvatarProps {
  id: string;
  name: string;
  /** the picture that came with a message or a request, for somebody who is not known yet */
  copy?: string;
  size: AvatarSize;
}

/** A person's picture as it is now; none of somebody whose account is gone. */
export function PersonAvatar({ id, name, copy, size }: PersonAvatarProps) {
  const view = useUserView(id);
  return <Avatar id={id} name={name} src={view?.faceURL || copy} deleted={view?.deleted} size={size} />;
}
