import type { ImConversation } from '@/im/types';
import type { SelfGroupRole } from '@/store/selfGroupRole';
import type { VisibleSection } from './chatInfoSections';

/** What every part of the page is given. */
export interface ChatInfoPartProps {
  conversation: ImConversation;
  /** what this user sees of the page */
  sections: readonly VisibleSection[];
  role: SelfGroupRole;
  /** Starts what is confirmed or needs people to be chosen. While one runs, a tap on the next one does nothing. */
  start: (action: () => Promise<void>) => void;
  /** one runs: whatever would start another looks out of reach */
  busy: boolean;
}
