/*
 * Builds the action sheet of a person's profile: recommending, blocking or unblocking, and
 * unfriending. Blocking and unfriending ask for confirmation first, while unblocking runs at once.
 * The actions share one wrapper that reports failures, so the helpers above simply let their
 * errors through.
 */
import { Ban, IdCard, UserMinus } from 'lucide-react';
import { t, tMobile } from '@/i18n/i18n';
import { showActionSheet, showConfirm } from '@/ui/feedback';
import { sendContactCard } from './contactCard';
import { showRelationFailure } from './relationFailure';
import { blockUser, unblockUser, unfriendUser } from './relationOps';

interface ProfileMenuTarget {
  isFriend: boolean;
  userID: string;
  nickname: string;
  faceURL: string;
  blocked: boolean;
  /** the person is no friend any more */
  onRemoved: () => void;
}

/**
 * Declining resolves normally, so no error text appears.
 */
async function block(userID: string): Promise<void> {
  const isSure = await showConfirm({
    title: tMobile('addToBlacklist'),
    content: t('placeholder.willFilterThisUserMessage'),
    okText: tMobile('addToBlacklist'),
    danger: true,
  });
  if (isSure) await blockUser(userID);
}

async function unfriend({ userID, onRemoved }: ProfileMenuTarget): Promise<void> {
  const isSure = await showConfirm({
    title: tMobile('unfriend'),
    content: tMobile('areYouSureDelFriend'),
    okText: tMobile('delete'),
    danger: true,
  });
  if (!isSure) return;
  // onRemoved runs after the request has succeeded; when it fails, the caller is not told that the
  // friend is gone.
  await unfriendUser(userID);
  onRemoved();
}

/** What can be done with a person besides writing. */
export function showProfileMenu(target: ProfileMenuTarget): void {
  const { isFriend, userID, nickname, faceURL, blocked } = target;
  // Returns a handler and starts nothing itself. The sheet's onSelect does not wait for the
  // promise, so a rejection has to be caught here or it would stay unhandled.
  const attempt = (action: string, run: () => Promise<void>) => () =>
    void run().catch((error) => showRelationFailure(action, error));
  const recommend = {
    label: tMobile('recommendToFriend'),
    icon: <IdCard className="vq-icon" />,
    onSelect: attempt('sending a contact card', () => sendContactCard({ userID, nickname, faceURL })),
  };
  // Label, colour and action all follow the blocked flag taken when the menu opened; a later
  // change does not alter an open menu.
  const changeBlock = {
    label: tMobile(blocked ? 'uirProfileUnblock' : 'addToBlacklist'),
    icon: <Ban className="vq-icon" />,
    danger: !blocked,
    onSelect: attempt('blocking', () => (blocked ? unblockUser(userID) : block(userID))),
  };
  const remove = {
    label: tMobile('unfriend'),
    icon: <UserMinus className="vq-icon" />,
    danger: true,
    onSelect: attempt('removing a friend', () => unfriend(target)),
  };
  // Somebody who is no friend gets the block entry alone.
  showActionSheet({ items: isFriend ? [recommend, changeBlock, remove] : [changeBlock] });
}
