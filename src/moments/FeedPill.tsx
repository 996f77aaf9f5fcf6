import type { ReactNode } from 'react';
import type { MomentAuthor } from '@/api/momentsApi';
import { Avatar } from '@/ui/Avatar';
import './feed.css';
import { useMomentAuthor } from './momentsHooks';

const FACES_MAX = 3;

function Face({ person }: { person: MomentAuthor }) {
  const { name, faceURL } = useMomentAuthor(person);
  return <Avatar size="xs" id={person.userID} name={name} src={faceURL} />;
}

interface FeedPillProps {
  label: string;
  /** accessible name, when it says more */
  ariaLabel?: string;
  faces?: readonly MomentAuthor[];
  icon?: ReactNode;
  /** over the top of the list */
  floating?: boolean;
  marker: string;
  onClick: () => void;
}

/** A short word between or over the posts that leads on. */
export function FeedPill({ label, ariaLabel, faces = [], icon, floating, marker, onClick }: FeedPillProps) {
  return (
    <button
      type="button"
      className="vq-mpill"
      data-place={floating ? 'floating' : 'inline'}
      data-vq-role={marker}
      aria-label={ariaLabel}
      onClick={onClick}
    >
      {faces.length > 0 && (
        <span className="vq-mpill__faces">
          {faces.slice(0, FACES_MAX).map((person) => (
            <Face key={person.userID} person={person} />
          ))}
        </span>
      )}
      {icon}
      <span>{label}</span>
    </button>
  );
}
