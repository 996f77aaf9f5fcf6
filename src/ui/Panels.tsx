import { useId, useRef, useState } from 'react';
import { readCssPx } from '@/base/cssValues';
import { dismissKeyboardWithin } from '@/mobile/shell/frame/keyboardStores';
import { Backdrop } from './Backdrop';
import { DialogActions } from './DialogActions';
import { closeFormSheet, closeOverlay } from './feedback';
import { useClosingItem } from './motion';
import { PanelCloseButton } from './Sheets';
import { type FormSheetRequest, type OverlayRequest, useFeedbackStore } from './useFeedbackStore';
import { useOverlayLayer } from './useOverlayLayer';
import { useTexts } from './useTexts';

const isMobileViewport = () => window.innerWidth < (readCssPx('--vrel-size-layout-breakpoint-mobile') ?? 768);

function FormSheetView({ sheet, closing }: { sheet: FormSheetRequest; closing: boolean }) {
  const [form] = useState(() => (isMobileViewport() ? 'sheet' : 'center'));
  const panel = useRef<HTMLDivElement>(null);
  const titleId = useId();
  const hasTitle = Boolean(sheet.title) && !sheet.header;
  const close = () => closeFormSheet(sheet.id);
  useOverlayLayer(panel, {
    open: !closing,
    onDismiss: () => {
      if (!dismissKeyboardWithin(panel.current)) close();
    },
    autoFocus: sheet.initialFocus ?? ':self',
    opener: sheet.opener,
  });
  return (
    <Backdrop form={form === 'sheet' ? 'sheet' : 'dialog'} kind="formSheet" closing={closing} onTap={close}>
      <div
        ref={panel}
        className={form === 'sheet' ? 'vq-sheet' : 'vq-panel vq-panel--center'}
        role="dialog"
        aria-modal="true"
        aria-labelledby={hasTitle ? titleId : undefined}
        aria-label={hasTitle ? undefined : sheet.ariaLabel}
        aria-busy={sheet.busy}
        tabIndex={-1}
      >
        {form === 'sheet' && <span className="vq-sheet__handle" />}
        {sheet.header}
        {hasTitle && (
          <div className="vq-panel__head">
            <h2 className="vq-panel__title" id={titleId}>
              {sheet.title}
            </h2>
          </div>
        )}
        <div className="vq-panel__body">{sheet.content}</div>
        {sheet.footer && <div className="vq-panel__foot">{sheet.footer}</div>}
        {form === 'sheet' && <div className="vq-sheet__foot" />}
      </div>
    </Backdrop>
  );
}

export function FormSheetHost() {
  const { item, closing } = useClosingItem(useFeedbackStore((state) => state.formSheet));
  return item && <FormSheetView key={item.id} sheet={item} closing={closing} />;
}

interface OverlayViewProps {
  overlay: OverlayRequest;
  closing: boolean;
}

function DialogOverlay({ overlay, closing }: OverlayViewProps) {
  const panel = useRef<HTMLDivElement>(null);
  const titleId = useId();
  const isCard = overlay.layout === 'card';
  const dismiss = () => overlay.dismissible !== false && closeOverlay(overlay.id);
  useOverlayLayer(panel, { open: !closing, onDismiss: dismiss, autoFocus: ':self', opener: overlay.opener });
  return (
    <Backdrop form="dialog" kind="overlay" closing={closing} onTap={dismiss}>
      <div
        ref={panel}
        className={isCard ? 'vq-dialog vq-dialog--card' : 'vq-dialog'}
        role="dialog"
        aria-modal="true"
        aria-label={isCard ? overlay.title : undefined}
        aria-labelledby={isCard ? undefined : titleId}
        tabIndex={-1}
      >
        {isCard ? (
          overlay.content
        ) : (
          <>
            {overlay.closeLabel && (
              <span className="vq-dialog__close">
                <PanelCloseButton label={overlay.closeLabel} onClick={() => closeOverlay(overlay.id)} />
              </span>
            )}
            <h2 className="vq-dialog__title" id={titleId}>
              {overlay.title}
            </h2>
            <div className="vq-dialog__body">{overlay.content}</div>
            {overlay.footer && <DialogActions>{overlay.footer}</DialogActions>}
          </>
        )}
      </div>
    </Backdrop>
  );
}

function PanelOverlay({ overlay, closing }: OverlayViewProps) {
  const t = useTexts();
  const [form] = useState(() => (!isMobileViewport() ? 'center' : overlay.narrow === 'full' ? 'full' : 'sheet'));
  const panel = useRef<HTMLDivElement>(null);
  const titleId = useId();
  const close = () => closeOverlay(overlay.id);
  const dismiss = () => overlay.dismissible !== false && close();
  useOverlayLayer(panel, {
    open: !closing,
    onDismiss: dismiss,
    autoFocus: overlay.initialFocus,
    opener: overlay.opener,
  });
  return (
    <Backdrop
      form={form === 'center' ? 'dialog' : form === 'full' ? 'full' : 'sheet'}
      kind="overlay"
      closing={closing}
      onTap={dismiss}
    >
      <div
        ref={panel}
        className={form === 'sheet' ? 'vq-sheet' : `vq-panel vq-panel--${form}`}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
      >
        {form === 'sheet' && <span className="vq-sheet__handle" />}
        <div className="vq-panel__head">
          <PanelCloseButton label={overlay.closeLabel ?? t('placeholder.close')} onClick={close} />
          <h2 className="vq-panel__title" id={titleId}>
            {overlay.title}
          </h2>
        </div>
        <div className="vq-panel__body">{overlay.content}</div>
        {overlay.footer && <div className="vq-panel__foot">{overlay.footer}</div>}
        {form !== 'center' && <div className="vq-sheet__foot" />}
      </div>
    </Backdrop>
  );
}

export function OverlaySlotHost() {
  const { item, closing } = useClosingItem(useFeedbackStore((state) => state.overlay));
  if (!item) return null;
  const View = item.layout === 'card' || item.layout === 'dialog' ? DialogOverlay : PanelOverlay;
  return <View key={item.id} overlay={item} closing={closing} />;
}
