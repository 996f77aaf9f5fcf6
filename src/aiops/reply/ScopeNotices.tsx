/*
 * Presents chosen people who need the operator's attention, either as a group or one by one.
 * scopeInvalidTitle and ScopeInvalidNotice make up a single warning for the group, while
 * ScopeOutsideSection frames the separate ScopeOutsideRow entries. Nothing here keeps state: the
 * kind selects texts and tone, and removing or opening is left to the callbacks.
 */
import type { TFunction } from 'i18next';
import { formatNameList } from '@/format/names';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListSection } from '@/ui/ListSection';
import { Skeleton } from '@/ui/Skeleton';
import { useTexts } from '@/ui/useTexts';
import './scopeNotices.css';

/** `names` of the first ones, null while unknown, of `count` users who are not the operator's. */
export function scopeInvalidTitle(t: TFunction, names: (string | null)[], count: number, language: string): string {
  // One missing name is enough to fall back to the title that gives only the number. With two
  // names of which one is null, and a count of 5, the title speaks of 5 users and names nobody.
  const known = names.filter((name) => name !== null);
  if (known.length < names.length) return t('uirAiReplyScopeInvalidTitle', { count });
  // Passed on so that a remainder is worded by the same `t`, with its own number as the count.
  const others = (rest: number) => t('uirAiReplyScopeOthers', { count: rest });
  return t('uirAiReplyScopeInvalidNames', { count, names: formatNameList(known, count, language, others) });
}

export function ScopeInvalidNotice({ title, onRemove }: { title: string; onRemove: () => void }) {
  const t = useTexts();
  return (
    <InlineNotice
      tone="warning"
      title={title}
      text={t('uirAiReplyScopeInvalidHint')}
      action={{ label: t('remove'), onPress: onRemove }}
      testId="scope-invalid"
    />
  );
}

/** Why the AI does not answer somebody who was chosen. */
export type OutsideKind = 'notOwned' | 'ownedNotFriend';

interface ScopeOutsideRowProps {
  userID: string;
  kind: OutsideKind;
  /** null while it is unknown */
  name: string | null;
  faceURL: string;
  deleted: boolean;
  onRemove: () => void;
  onOpen: () => void;
}

/**
 * A null name shows a skeleton and disables the profile button, but the remove button keeps
 * working, so nobody has to wait for the name to drop a user.
 */
export function ScopeOutsideRow(props: ScopeOutsideRowProps) {
  const { userID, kind, name, faceURL, deleted, onRemove, onOpen } = props;
  const t = useTexts();
  return (
    <div className="vq-out">
      <button type="button" className="vq-out__hit" disabled={name === null} onClick={onOpen}>
        <Avatar size="sm" id={userID} name={name ?? ''} src={faceURL} deleted={deleted} />
        <span className="vq-out__main">
          <span className="vq-cut">{name ?? <Skeleton shape="text" width={0.4} />}</span>
          <span className="vq-out__why">
            {t(kind === 'ownedNotFriend' ? 'uirAiReplyScopeRowNotFriend' : 'uirAiReplyScopeRowNotOwned')}
          </span>
        </span>
      </button>
      <Button size="sm" variant="secondary" onClick={onRemove}>
        {t('remove')}
      </Button>
    </div>
  );
}

export function ScopeOutsideSection({ kind, children }: { kind: OutsideKind; children: React.ReactNode }) {
  const t = useTexts();
  // Only 'notOwned' gets the warning tone; these are also the people invalidScopeIDs reports.
  const isBlocking = kind === 'notOwned';
  return (
    <div className="vq-outside" data-tone={isBlocking ? 'warning' : undefined}>
      <ListSection
        title={t(isBlocking ? 'uirAiReplyScopeBlockedSection' : 'uirAiReplyScopeNotFriendSection')}
        inset="avatar"
      >
        {children}
      </ListSection>
    </div>
  );
}
