/*
 * Sends a friend request or a request to join a group, together with a short message. The route
 * decides which of the two: with a groupID the page takes the group texts and the group call,
 * otherwise the request goes to userID. The typed text stays in the field and is read through a
 * ref when the user sends. Success closes the page and shows a toast; a failure leaves it open so
 * that the user can try again.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { JOIN_SOURCE } from '@/im/types';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { RELATION_ACTION_FALLBACK_KEYS } from '@/store/groupErrors';
import { applyToJoinGroup } from '@/store/groupOperations';
import { showToast } from '@/ui/feedback';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { showRelationFailure } from './relationFailure';
import { sendFriendApplication } from './relationOps';

/** in graphemes */
const VERIFY_MESSAGE_MAX = 20;

/**
 * Error code 10013 has its own text here; other codes are left to the lookup in
 * showRelationFailure, with the send text as the fallback.
 */
const FAILURE_TEXTS = {
  fallback: RELATION_ACTION_FALLBACK_KEYS.send,
  overrides: { 10013: 'relation.refuseToAdd' },
};

/** A few words with the request to become friends, or to be let into a group. */
export default function SendVerificationPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID, groupID } = useRouteParams();
  const field = useRef<TextFieldHandle>(null);
  const { busy, run } = useExclusive();
  const closePage = useClosePage();

  const send = () =>
    void run(async () => {
      // Blanks at the ends are dropped. An empty field, or one that is not mounted, gives '', and
      // the request is still sent, so the message is optional.
      const message = field.current?.getValue().trim() ?? '';
      try {
        await (groupID
          ? applyToJoinGroup(groupID, message, JOIN_SOURCE.search)
          : sendFriendApplication(userID, message));
        // Reached after the awaited request has succeeded; a rejection skips both the closing and
        // the toast.
        closePage();
        showToast(t('sendSuccessfully'), 'success');
      } catch (error) {
        showRelationFailure('sending a request', error, FAILURE_TEXTS);
      }
    });

  return (
    <>
      <TopBar
        back
        title={t(groupID ? 'groupVerification' : 'friendVerification')}
        action={{ label: t('send'), onClick: send, loading: busy }}
      />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <TextField
            ref={field}
            label={t(groupID ? 'sendEnterGroupApplication' : 'sendToBeFriendApplication')}
            maxLength={VERIFY_MESSAGE_MAX}
            unit="grapheme"
            multiline
            maxRows={4}
            autoFocus
            enterKeyHint="send"
          />
        </div>
      </main>
    </>
  );
}
