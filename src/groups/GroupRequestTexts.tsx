import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import { inviterOf, isMemberInvite } from '@/contacts/ApplicationRow';
import { MOBILE_NS } from '@/i18n/i18n';
import { type ImGroupApplication, JOIN_SOURCE } from '@/im/types';
import { useDisplayName } from '@/store/displayNames';
import './groupRequestTexts.css';

interface SentenceProps {
  textKey: string;
  /** by the placeholders of the text */
  names: Record<string, string>;
}

/** A text in which the names stand out; a name never breaks. */
function Sentence({ textKey, names }: SentenceProps) {
  const { t } = useTranslation(MOBILE_NS);
  const placeholders = Object.fromEntries(Object.keys(names).map((name) => [name, `{{${name}}}`]));
  const parts = t(textKey, placeholders).split(/\{\{(\w+)\}\}/);
  return parts.map((part, index) => {
    const isName = index % 2 === 1;
    // biome-ignore lint/suspicious/noArrayIndexKey: a part of a sentence is its position
    return <Fragment key={index}>{isName ? <b className="vq-greq__name">{names[part]}</b> : part}</Fragment>;
  });
}

const useInviterName = (request: ImGroupApplication): string =>
  useDisplayName(inviterOf(request), { groupID: request.groupID }) || '-';

/** Who wants to come into which group, and who asked for it. */
export function RequestSummary({ request }: { request: ImGroupApplication }) {
  const inviter = useInviterName(request);
  const invitee = useDisplayName(request.userID, { copy: request.nickname });
  const { groupName: group } = request;
  return isMemberInvite(request) ? (
    <Sentence textKey="uirGroupReqInviteLine" names={{ inviter, invitee, group }} />
  ) : (
    <Sentence textKey="uirGroupReqApplyLine" names={{ group }} />
  );
}

/** How the person found the group. */
export function RequestSource({ request }: { request: ImGroupApplication }) {
  const { t } = useTranslation(MOBILE_NS);
  const inviter = useInviterName(request);
  const { joinSource } = request;
  const isInvited = joinSource === JOIN_SOURCE.invitation;
  const way = t(isInvited ? 'byMemberInvite' : joinSource === JOIN_SOURCE.qrCode ? 'byScanQrcode' : 'bySearch');
  return (
    <p className="vq-greq__source" data-testid="process-source">
      {t('sourceFrom', { v1: '' })}
      {isInvited && <b className="vq-greq__name">{inviter}</b>}
      {way}
    </p>
  );
}
