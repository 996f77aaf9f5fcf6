import type { ImConversation } from '@/im/types';
import type { SelfGroupRole } from '@/store/selfGroupRole';
import type { VisibleSection } from './chatInfoSections';

/** What every part of the page is given. */
export interface ChatInfoPartProps {
  conversation: ImConversation;
  /** what this user sees of the page */
  sections: readonly VisibleSection[];
  role: SelfGroupRole;
}
