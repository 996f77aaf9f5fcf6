import { isSystemAdminUser } from '@/format/names';
import type { ImMessage } from '@/im/types';
import { messageTypeEntryOf } from './registry';
import { renderMessagePreview, summaryContext } from './summary';

/** What a notification or the line of a forwarded history says of a message; '' when there is nothing to say. */
export function messagePreviewText(message: ImMessage | null | undefined): string {
  if (!message || messageTypeEntryOf(message).hiddenWhen?.(message)) return '';
  const context = summaryContext();
  return renderMessagePreview(message, {
    ...context,
    nameOf: (user) => (isSystemAdminUser(user) ? context.t('placeholder.systemOperator') : context.nameOf(user)),
  });
}
