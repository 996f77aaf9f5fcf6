/*
 * Opens the action sheets for a post and for a comment and carries out the deletion chosen there
 * through the shared store. A post goes only after a confirmation dialog, a comment at once.
 * Either failure ends in an error toast, but only a deleted post is reported as a success too.
 */
import { Trash2 } from 'lucide-react';
import type { Moment } from '@/api/momentsApi';
import { tMobile } from '@/i18n/i18n';
import { showActionSheet, showConfirm, showToast } from '@/ui/feedback';
import { momentsStore } from './momentsStore';

async function confirmDeleteMoment(id: string): Promise<void> {
  let hasFailed = false;
  const isConfirmed = await showConfirm({
    title: tMobile('uirMomentsDeleteTitle'),
    content: tMobile('uirMomentsDeleteMessage'),
    okText: tMobile('delete'),
    danger: true,
    // The catch turns a failure into a flag: the handler's promise then resolves either way, and
    // the toast after the dialog can tell the outcomes apart.
    onConfirm: () =>
      momentsStore.deleteMoment(id).catch(() => {
        hasFailed = true;
      }),
  });
  if (!isConfirmed) return;
  if (hasFailed) showToast(tMobile('uirMomentsDeleteFailed'), 'error');
  else showToast(tMobile('uirMomentsDeleted'), 'success');
}

/** What one may do with a post of one's own. */
export function showMomentMenu({ id, content }: Moment): void {
  showActionSheet({
    title: content.trim() || tMobile('uirMomentsPost'),
    items: [
      {
        label: tMobile('delete'),
        icon: <Trash2 className="vq-icon" />,
        danger: true,
        onSelect: () => void confirmDeleteMoment(id),
      },
    ],
  });
}

export function showCommentMenu(momentID: string, commentID: string, text: string): void {
  const remove = async () => {
    const isDeleted = await momentsStore.deleteComment(momentID, commentID);
    if (!isDeleted) showToast(tMobile('uirMomentsDeleteFailed'), 'error');
  };
  const item = { label: tMobile('uirMomentsDeleteComment'), danger: true, onSelect: () => void remove() };
  showActionSheet({ title: text, items: [item] });
}
