import type { CustomSignal } from './ports';

/** A custom message as `post` takes it; `description` is for apps that do not know its type. */
export const customMessage = (custom: CustomSignal, description = '') => ({
  contentType: 110 as const,
  content: { data: JSON.stringify(custom), extension: '', description },
});
