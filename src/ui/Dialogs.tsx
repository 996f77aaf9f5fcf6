import { Check } from 'lucide-react';
import { type ReactNode, useId, useRef, useState } from 'react';
import { dismissKeyboardWithin } from '@/mobile/shell/frame/keyboardStores';
import { Backdrop } from './Backdrop';
import { Button } from './Button';
import { DialogActions } from './DialogActions';
import { acceptConfirm, cancelConfirm, clearConfirmError, closeSessionEnd } from './feedback';
import { InlineNotice } from './InlineNotice';
import { useClosingItem } from './motion';
import { TextField } from './TextField';
import { type ConfirmRequest, type PromptInputOptions, useFeedbackStore } from './useFeedbackStore';
import { useOverlayLayer } from './useOverlayLayer';
import { useScrollTabStop } from './useScrollTabStop';
import { useTexts } from './useTexts';

interface ConfirmDialogProps {
  kind: 'confirm' | 'prompt' | 'sessionEnd';
  title: ReactNode;
  content?: ReactNode;
  okText: string;
  /** "" for no cancel button */
  cancelText?: string;
  danger?: boolean;
  /** a tap beside the dialog dismisses it */
  dismissible?: boolean;
  onDismiss?: () => void;
  onOk: () => void;
  onCancel?: () => void;
  okVqId?: string;
  cancelVqId?: string;
  opener: Element | null;
  closing: boolean;
  busy?: boolean;
  busyLabel?: string;
  okDisabled?: boolean;
  /** between the content and the error */
  children?: ReactNode;
  /** absent: no band for errors; "" keeps it empty */
  error?: string;
  errorId?: string;
  autoFocus?: string;
  /** between the body and the buttons */
  extra?: ReactNode;
}

function ConfirmDialog(props: ConfirmDialogProps) {
  const { kind, title, content, cancelText, danger, opener, closing, busy, okDisabled, children, error, errorId } =
    props;
  const dialog = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const titleId = useId();
  const contentId = useId();
  useOverlayLayer(dialog, {
    open: !closing,
    onDismiss: () => props.onDismiss?.(),
    autoFocus: props.autoFocus ?? `.vq-dialog__actions > :${danger && cancelText ? 'first' : 'last'}-child`,
    opener,
  });
  useScrollTabStop(body, content);
  const hasBody = Boolean(content) || children || error !== undefined;
  return (
    <Backdrop
      form="dialog"
      kind={kind}
      closing={closing}
      onTap={() => props.dismissible && !busy && props.onDismiss?.()}
    >
      <div
        ref={dialog}
        className="vq-dialog"
        role="alertdialog"
        aria-modal="true"
        aria-labelledby={titleId}
        aria-describedby={content ? contentId : undefined}
        aria-busy={busy}
        tabIndex={-1}
      >
        <h2 className="vq-dialog__title" id={titleId}>
          {title}
        </h2>
        {hasBody && (
          <div ref={body} className="vq-dialog__body">
            {content && <div id={contentId}>{content}</div>}
            {children}
            {error !== undefined && <InlineNotice tone="danger" id={errorId} text={error} />}
          </div>
        )}
        {props.extra}
        <DialogActions>
          {cancelText && (
            <Button
              variant="secondary"
              size="lg"
              disabled={busy}
              onClick={props.onCancel ?? props.onDismiss}
              vqId={props.cancelVqId}
            >
              {cancelText}
            </Button>
          )}
          <Button
            variant={danger ? 'danger' : 'primary'}
            size="lg"
            loading={busy}
            disabled={okDisabled}
            ariaLabel={busy ? props.busyLabel : undefined}
            onClick={props.onOk}
            vqId={props.okVqId}
          >
            {props.okText}
          </Button>
        </DialogActions>
      </div>
    </Backdrop>
  );
}

interface DialogCheckboxProps {
  label: string;
  checked: boolean;
  disabled: boolean;
  onToggle: () => void;
}

function DialogCheckbox({ label, checked, disabled, onToggle }: DialogCheckboxProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: drawn as the other tick boxes of the app
    <button
      type="button"
      className="vq-check"
      role="checkbox"
      aria-checked={checked}
      disabled={disabled}
      onClick={onToggle}
    >
      <span className="vq-check__box">
        <Check className="vq-icon" />
      </span>
      <span>{label}</span>
    </button>
  );
}

/** null: valid; "": invalid without a message; else the message */
function validatePromptValue(input: PromptInputOptions, text: string): string | null {
  if (!text.trim() && !input.allowEmpty) return '';
  try {
    return input.validate?.(text) ?? null;
  } catch {
    return '';
  }
}

function ConfirmView({ request, closing }: { request: ConfirmRequest; closing: boolean }) {
  const t = useTexts();
  const { input, checkbox, busy, forced } = request;
  const [text, setText] = useState(input?.defaultValue ?? '');
  const [isEdited, setIsEdited] = useState(false);
  const [checked, setChecked] = useState(Boolean(checkbox?.defaultChecked));
  const errorId = useId();
  const issue = input ? validatePromptValue(input, text) : null;
  const error = request.error || (isEdited && issue) || '';

  const accept = () => {
    if (issue === null) acceptConfirm(input && text, checkbox && checked);
  };
  const dismiss = () => {
    if (busy || forced) return;
    if (input && dismissKeyboardWithin(document.getElementById('vq-overlay-root'))) return;
    cancelConfirm();
  };

  return (
    <ConfirmDialog
      kind={input ? 'prompt' : 'confirm'}
      title={request.title}
      content={request.content}
      okText={request.okText ?? t('determine')}
      cancelText={request.cancelText ?? t('cancel')}
      danger={request.danger}
      dismissible={!forced && (request.dismissible ?? !request.danger)}
      onDismiss={dismiss}
      onOk={accept}
      onCancel={cancelConfirm}
      okVqId={request.okVqId}
      cancelVqId={request.cancelVqId}
      opener={request.opener}
      closing={closing}
      busy={busy}
      busyLabel={request.busyLabel ?? t('feedback.busy')}
      okDisabled={issue !== null}
      error={input || request.onConfirm ? error : undefined}
      errorId={errorId}
      autoFocus={input ? 'input' : undefined}
      extra={
        checkbox && (
          <DialogCheckbox
            label={checkbox.label}
            checked={checked}
            disabled={busy}
            onToggle={() => setChecked(!checked)}
          />
        )
      }
    >
      {input && (
        <TextField
          label={input.label}
          ariaLabel={input.label ? undefined : (input.placeholder ?? String(request.title))}
          placeholder={input.placeholder}
          defaultValue={input.defaultValue}
          maxLength={input.maxLength}
          kind={input.secure ? 'password' : input.inputMode === 'numeric' ? 'number' : 'text'}
          autoComplete={input.autoComplete ?? (input.secure ? 'current-password' : 'off')}
          enterKeyHint="done"
          disabled={busy}
          error={Boolean(error)}
          errorId={errorId}
          onChange={(value) => {
            setText(value);
            setIsEdited(true);
            clearConfirmError();
          }}
          onSubmit={accept}
        />
      )}
    </ConfirmDialog>
  );
}

export function ConfirmHost() {
  const { item, closing } = useClosingItem(useFeedbackStore((state) => state.confirm));
  return item && <ConfirmView key={item.id} request={item} closing={closing} />;
}

export function SessionEndHost() {
  const { item, closing } = useClosingItem(useFeedbackStore((state) => state.sessionEnd));
  return (
    item && (
      <ConfirmDialog
        kind="sessionEnd"
        title={item.title}
        content={item.content}
        okText={item.okText}
        onOk={closeSessionEnd}
        opener={item.opener}
        closing={closing}
      />
    )
  );
}
