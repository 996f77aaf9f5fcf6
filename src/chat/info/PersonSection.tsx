/*
 * Shows the peer of a one-to-one chat as a single row that opens their profile. The title, avatar
 * data and badge come from the chat subject, while remark and nickname are looked up in the user
 * view under the peer ID that the subject supplies.
 */
import { useTranslation } from 'react-i18next';
import { openProfile } from '@/contacts/profilePath';
import { useChatSubject } from '@/conversations/useChatSubject';
import { MOBILE_NS } from '@/i18n/i18n';
import { useUserView } from '@/store/entityViews';
import { Avatar } from '@/ui/Avatar';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { NameWithBadge } from '@/ui/NameWithBadge';
import type { ChatInfoPartProps } from './chatInfoPart';

/** The other person of a one-to-one chat. */
export function PersonSection({ conversation }: ChatInfoPartProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { title, peerID = '', faceURL, deleted, verified } = useChatSubject(conversation.conversationID);
  // The view may be missing; the empty object then leaves both names undefined.
  const { remark, nickname } = useUserView(peerID) ?? {};
  // Remark "Bob" with nickname "bobby" adds the nickname line; a missing or equal name gives
  // `false` and adds none.
  const hasOtherName = Boolean(remark && nickname && remark !== nickname);
  return (
    <ListSection>
      <EntryRow
        testId="chat-info-person"
        leading={<Avatar id={peerID} name={title} src={faceURL} deleted={deleted} size="lg" />}
        label={<NameWithBadge name={<strong className="vq-strong">{title}</strong>} verified={verified} />}
        subtitle={hasOtherName && t('search.nicknameLine', { name: nickname })}
        onClick={() => openProfile(peerID)}
      />
    </ListSection>
  );
}
