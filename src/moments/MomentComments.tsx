import { useTranslation } from 'react-i18next';
import type { Moment, MomentComment } from '@/api/momentsApi';
import { MOBILE_NS } from '@/i18n/i18n';
import { useLongPress } from '@/ui/pressShield';
import type { CommentTarget } from './CommentSheet';
import { showCommentMenu } from './momentMenu';
import { useMomentAuthor, useMomentComments } from './momentsHooks';
import { parseReplyMarker } from './replyMarker';

interface CommentLineProps {
  comment: MomentComment;
  /** the comment that it answers, when it is there */
  answered?: MomentComment;
  onReply: () => void;
  /** for comments of one's own */
  onMenu?: (text: string) => void;
}

function CommentLine({ comment, answered, onReply, onMenu }: CommentLineProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { name } = useMomentAuthor(comment.author);
  const { name: answeredName } = useMomentAuthor(answered?.author);
  const { text } = parseReplyMarker(comment.content);
  const longPress = useLongPress(onMenu && (() => onMenu(text)), { rightClick: true });
  return (
    <button
      type="button"
      data-vq-role="moment-comment"
      data-comment-id={comment.id}
      onClick={onReply}
      {...(onMenu && longPress)}
    >
      <b>{answered ? t('uirMomentsReplyLine', { a: name, b: answeredName }) : name}</b>
      {t('uirMomentsNameSeparator')}
      {text}
    </button>
  );
}

interface MomentCommentsProps {
  moment: Moment;
  selfID: string;
  onComment: (target: CommentTarget) => void;
}

export function MomentComments({ moment, selfID, onComment }: MomentCommentsProps) {
  const comments = useMomentComments(moment);
  const momentID = moment.id;
  if (comments.length === 0) return null;
  return (
    <div className="vq-moment__comments" data-vq-role="moment-comments">
      {comments.map((comment) => {
        const { id, author, content } = comment;
        const { replyToCommentID } = parseReplyMarker(content);
        return (
          <CommentLine
            key={id}
            comment={comment}
            answered={replyToCommentID ? comments.find((other) => other.id === replyToCommentID) : undefined}
            onReply={() => onComment({ momentID, replyTo: { commentID: id, author } })}
            onMenu={author.userID === selfID ? (text) => showCommentMenu(momentID, id, text) : undefined}
          />
        );
      })}
    </div>
  );
}
