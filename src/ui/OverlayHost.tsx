import { CircleAlert, CircleCheck } from 'lucide-react';
import { readCssTime } from '@/base/cssValues';
import './overlay.css';
import { ConfirmHost, SessionEndHost } from './Dialogs';
import { hideToast, setMenuGridClickGuard } from './feedback';
import { useClosingItem } from './motion';
import { FormSheetHost, OverlaySlotHost } from './Panels';
import { ActionSheetHost, MenuGridHost } from './Sheets';
import { useFeedbackStore } from './useFeedbackStore';

setMenuGridClickGuard(() => readCssTime('--vrel-duration-max', 0));

function ToastRegion() {
  const { item, closing } = useClosingItem(useFeedbackStore((state) => state.toast));
  return (
    <div className="vq-toasts" role="status" aria-live="polite" aria-atomic="true">
      {item && (
        // biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for pointers; the toast goes by itself
        // biome-ignore lint/a11y/useKeyWithClickEvents: see above
        <div
          key={item.id}
          className="vq-toast"
          data-kind={item.kind}
          data-closing={closing ? 'true' : undefined}
          onClick={() => hideToast(item.id)}
        >
          {item.kind === 'success' && <CircleCheck className="vq-icon" />}
          {item.kind === 'error' && <CircleAlert className="vq-icon" />}
          <span className="vq-cut2">{item.text}</span>
        </div>
      )}
    </div>
  );
}

/** Draws what the feedback service holds; mounted once in the element "vq-overlay-root". Later hosts lie above. */
export function OverlayHost() {
  return (
    <>
      <OverlaySlotHost />
      <ActionSheetHost />
      <MenuGridHost />
      <FormSheetHost />
      <ConfirmHost />
      <SessionEndHost />
      <ToastRegion />
    </>
  );
}
