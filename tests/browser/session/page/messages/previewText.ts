/*
 * Previews a message by its text, or as empty without one.
 */
import type { ImMessage } from '@/im/types';

export const messagePreviewText = ({ textElem }: ImMessage) => textElem?.content ?? '';
