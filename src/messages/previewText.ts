import type { ImMessage } from '@/im/types';
import { messageTypeEntryOf } from './registry';
import { renderMessagePreview, summaryContext } from './summary';

/** What a notification or the line of a forwarded history says of a message; '' when there is nothing to say. */
export const messagePreviewText = (message: ImMessage | null | undefined): string =>
  !message || messageTypeEntryOf(message).hiddenWhen?.(message) ? '' : renderMessagePreview(message, summaryContext());
