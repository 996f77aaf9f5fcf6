import { CHAT_CONTENT_TYPES } from '@/im/types';
import type { CustomSignal } from './ports';

/** A custom message as `post` takes it; `description` is for apps that do not know its type. */
export const customMessage = (custom: CustomSignal, description = '') => ({
  contentType: CHAT_CONTENT_TYPES.custom,
  content: { data: JSON.stringify(custom), extension: '', description },
});
