/*
 * Draws the two kinds of bottom sheet, a list of actions and a grid of menu cells, from requests
 * in the feedback store. Each host reads its request, gets the item and its closing flag from
 * `useClosingItem`, and renders a keyed view. The views change nothing in the store directly:
 * taps, dismissals and the backdrop all go through the close functions of `feedback`. An action
 * runs its own callback, while a grid cell only hands its id to the close function.
 */
import { X } from 'lucide-react';
import { useId, useRef } from 'react';
import { Backdrop } from './Backdrop';
import { Button } from './Button';
import { closeActionSheet, closeMenuGrid, showToast } from './feedback';
import { useClosingItem } from './motion';
import { type MenuGridRequest, type SheetItem, type SheetRequest, useFeedbackStore } from './useFeedbackStore';
import { useOverlayLayer } from './useOverlayLayer';
import { useTexts } from './useTexts';

function ActionSheetView({ sheet, closing }: { sheet: SheetRequest; closing: boolean }) {
  const t = useTexts();
  const panel = useRef<HTMLDivElement>(null);
  // A ref, because it must hold at once: a second tap can come before the next render or while the
  // sheet is closing, and would run another action.
  const isChosen = useRef(false);
  const titleId = useId();
  // With `closing` set the layer counts as not open, though the view is still drawn.
  useOverlayLayer(panel, { open: !closing, onDismiss: closeActionSheet, autoFocus: ':self', opener: sheet.opener });

  const select = (item: SheetItem) => {
    if (item.disabled) {
      // Disabled items carry `aria-disabled` and not `disabled`, so the tap still arrives and can
      // show the reason. The sheet stays open.
      if (item.disabledHint) showToast(item.disabledHint, 'error');
    } else if (!isChosen.current) {
      isChosen.current = true;
      // Closes before the action runs, so a sheet that `onSelect` opens is not hit by this close.
      closeActionSheet();
      item.onSelect();
    }
  };

  return (
    <Backdrop form="sheet" kind="sheet" closing={closing} onTap={closeActionSheet}>
      <div
        ref={panel}
        className="vq-sheet"
        data-vq-role="sheet"
        data-vq={sheet.vqId}
        role="dialog"
        aria-modal="true"
        aria-labelledby={sheet.title ? titleId : undefined}
        aria-label={sheet.title ? undefined : t('feedback.menu')}
        tabIndex={-1}
      >
        <span className="vq-sheet__handle" />
        {sheet.title && (
          <h2 className="vq-sheet__title" id={titleId}>
            {sheet.title}
          </h2>
        )}
        <div
          className="vq-as__list"
          data-form={sheet.picker || sheet.items.some((item) => item.icon) ? 'menu' : 'text'}
        >
          {sheet.items.map((item) => (
            <button
              key={item.label}
              type="button"
              className="vq-as__item"
              data-danger={item.danger ? 'true' : undefined}
              data-disabled={item.disabled ? 'true' : undefined}
              data-vq={item.vqId}
              aria-disabled={item.disabled}
              onClick={() => select(item)}
            >
              {item.icon}
              <span className="vq-cut2">{item.label}</span>
            </button>
          ))}
        </div>
        {sheet.cancelText && !sheet.picker && (
          <div className="vq-as__cancel">
            <Button variant="secondary" size="lg" block onClick={closeActionSheet}>
              {sheet.cancelText}
            </Button>
          </div>
        )}
        <div className="vq-sheet__foot" />
      </div>
    </Backdrop>
  );
}

/** Each opened sheet is a record of its own, so it gets a fresh view. */
const keyOf = (() => {
  // Weak, so a request that is no longer used can be freed along with its number.
  const keys = new WeakMap<object, number>();
  let last = 0;
  return (record: object) => {
    // The first record gets 1, the next 2, and the first one still gets 1 when asked again. A
    // stable number keeps the view mounted between renders; a new one makes React start afresh,
    // with `isChosen` false again.
    const key = keys.get(record) ?? ++last;
    keys.set(record, key);
    return key;
  };
})();

export function ActionSheetHost() {
  const { item, closing } = useClosingItem(useFeedbackStore((state) => state.sheet));
  return item && <ActionSheetView key={keyOf(item)} sheet={item} closing={closing} />;
}

function MenuGridView({ grid, closing }: { grid: MenuGridRequest; closing: boolean }) {
  const t = useTexts();
  const panel = useRef<HTMLDivElement>(null);
  // Null stands for closing without a choice, where a cell passes its id. Tapping a disabled cell
  // does neither, and the grid stays open.
  const close = () => closeMenuGrid(null);
  useOverlayLayer(panel, { open: !closing, onDismiss: close, autoFocus: ':self', opener: grid.opener });
  return (
    <Backdrop form="sheet" kind="menuGrid" closing={closing} onTap={close}>
      <div
        ref={panel}
        className="vq-sheet"
        data-vq-role="sheet"
        role="dialog"
        aria-modal="true"
        aria-label={grid.ariaLabel ?? t('feedback.menu')}
        tabIndex={-1}
      >
        <span className="vq-sheet__handle" />
        {grid.preview && <p className="vq-grid__preview vq-cut">{grid.preview}</p>}
        <div className="vq-grid">
          {grid.items.map((item) => (
            <button
              key={item.id}
              type="button"
              className="vq-grid__cell"
              data-id={item.id}
              data-danger={item.danger ? 'true' : undefined}
              data-vq={item.vqId}
              aria-disabled={item.disabled}
              onClick={() => !item.disabled && closeMenuGrid(item.id)}
            >
              <span className="vq-grid__face">{item.icon}</span>
              <span className="vq-cut2">{item.label}</span>
            </button>
          ))}
        </div>
        <div className="vq-sheet__foot" />
      </div>
    </Backdrop>
  );
}

export function MenuGridHost() {
  const { item, closing } = useClosingItem(useFeedbackStore((state) => state.menuGrid));
  // Keyed by the id of the request, so a grid with another id starts with a fresh view.
  return item && <MenuGridView key={item.id} grid={item} closing={closing} />;
}

/**
 * The icon has no text, so `label` is what gives the button its accessible name.
 */
export function PanelCloseButton({ label, onClick }: { label?: string; onClick: () => void }) {
  return (
    <button type="button" className="vq-iconbtn" aria-label={label} onClick={onClick}>
      <X className="vq-icon" />
    </button>
  );
}
