import { describeError, diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { showToast } from '@/ui/feedback';
import { maySaveMedia, saveChatMedia } from './saveMedia';

/** Saves what a viewer shows, and says how it went. */
export async function saveWithToast(src: string, kind: 'image' | 'video'): Promise<void> {
  try {
    if (!maySaveMedia(src)) throw new Error('not one of our media');
    await saveChatMedia(src, { kind, name: '' });
    showToast(tMobile('uirChatSavedToAlbum'), 'success');
  } catch (error) {
    diagLog(`media: ${kind} not saved ${describeError(error)}`, 'warn');
    showToast(tMobile('uirChatSaveFailed'), 'error');
  }
}
