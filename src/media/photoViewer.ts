import PhotoSwipe, { type PhotoSwipeOptions, type SlideData } from 'photoswipe';
import { readCssTime } from '@/base/cssValues';
import { clamp } from '@/base/numbers';
import { isIos } from '@/base/runtime';
import { t, tMobile } from '@/i18n/i18n';
import { probeExpiredUrl } from '@/messages/mediaExpiry';
import { BACK_PRIORITY } from '@/mobile/shell/frame/backHandlers';
import { registerFullscreenLayer } from '@/ui/FullscreenLayer';
import { showActionSheet } from '@/ui/feedback';
import { coverLayers, isLayerReachable } from '@/ui/layerStack';
import type { SheetItem } from '@/ui/useFeedbackStore';
import { isLongShape } from './drawScaled';
import type { MediaViewerEntry, MediaViewerLife, MediaViewerMenu, MediaViewerMenuItem } from './mediaViewer';
import { withRetryMark } from './retryMark';
import { saveWithToast } from './saveWithToast';
import 'photoswipe/style.css';
import './photoViewer.css';

const VIEWER_BARS = {
  top: '--vrel-surface-media-viewer-panel',
  bottom: '--vrel-surface-media-viewer-panel',
} as const;
const LONG_PRESS_MS = 500;
const LONG_PRESS_MOVE_PX = 10;
/** The lower edge of a video belongs to its controls, not to the gestures. */
const VIDEO_CONTROLS_PX = 72;

interface ViewerRequest {
  entries: readonly MediaViewerEntry[];
  index: number;
  menu: MediaViewerMenu;
  life?: MediaViewerLife;
  host?: HTMLElement;
  onClosed: () => void;
}

type Slide = NonNullable<PhotoSwipe['currSlide']>;
type Content = Slide['content'];

const isVideo = ({ type }: SlideData) => type === 'video';

// Videos

function createVideo(content: Content): HTMLDivElement {
  const { src = '', msrc = '' } = content.data;
  const video = document.createElement('video');
  video.controls = true;
  video.playsInline = true;
  video.preload = 'metadata';
  video.poster = msrc;
  video.addEventListener('loadedmetadata', () => content.onLoaded());
  video.addEventListener('error', () => content.onError());
  video.src = src;
  const box = document.createElement('div');
  box.className = 'pswp__content vq-viewer__video';
  box.append(video);
  return box;
}

const videoOf = (content: Content | undefined) => content?.element?.querySelector('video');

function addVideos(viewer: PhotoSwipe): void {
  viewer.on('contentLoad', (event) => {
    const { content } = event;
    if (!isVideo(content.data)) return;
    event.preventDefault();
    content.state = 'loading';
    content.element = createVideo(content);
  });
  // Whoever taps the play mark of a thumbnail wants to see the video run.
  viewer.on('openingAnimationEnd', () => {
    videoOf(viewer.currSlide?.content)
      ?.play()
      .catch(() => {});
  });
  viewer.on('contentDeactivate', ({ content }) => videoOf(content)?.pause());
  viewer.on('contentRemove', ({ content }) => videoOf(content)?.pause());
  viewer.on('pointerDown', (event) => {
    const { target, clientY } = event.originalEvent;
    if (!(target instanceof HTMLVideoElement)) return;
    if (clientY > target.getBoundingClientRect().bottom - VIDEO_CONTROLS_PX) event.preventDefault();
  });
}

// Pictures that have another shape than their message says

function correctSize({ slide, content }: { slide: Slide; content: Content }): void {
  const { element } = content;
  if (!(element instanceof HTMLImageElement) || !element.naturalWidth || !element.naturalHeight) return;
  const { naturalWidth, naturalHeight } = element;
  if (Math.abs(naturalWidth / naturalHeight - content.width / content.height) < 0.01) return;
  Object.assign(content.data, { width: naturalWidth, height: naturalHeight });
  for (const shown of [content, slide]) Object.assign(shown, { width: naturalWidth, height: naturalHeight });
  slide.updateContentSize(true);
  slide.resize();
}

/** A screenshot of a whole page is read from its top, as wide as the screen. */
function showLongPictures(viewer: PhotoSwipe): void {
  viewer.on('initialZoomPan', ({ slide }) => {
    slide.pan.y = slide.bounds.min.y;
  });
}

const initialZoomLevel: PhotoSwipeOptions['initialZoomLevel'] = ({ fit, panAreaSize, elementSize }) => {
  const isTall =
    elementSize && isLongShape({ width: elementSize.x, height: elementSize.y }) && elementSize.y > elementSize.x;
  return isTall && panAreaSize ? Math.min(1, panAreaSize.x / elementSize.x) : fit;
};

// What could not be loaded

function addRetry(viewer: PhotoSwipe): void {
  viewer.addFilter('contentErrorElement', (_, content) => {
    const { data, index } = content;
    const box = document.createElement('div');
    box.className = 'vq-viewer__failed';
    const text = document.createElement('p');
    text.textContent = tMobile(isVideo(data) ? 'networkError' : 'viewer.loadFailed');
    void probeExpiredUrl(data.src ?? '').then((isGone) => {
      if (isGone) text.textContent = tMobile('media.expired');
    });
    const button = document.createElement('button');
    button.type = 'button';
    button.dataset.vqRole = 'media-viewer-retry';
    button.textContent = t('retry');
    const keepFromViewer = (event: Event) => event.stopPropagation();
    for (const name of ['pointerdown', 'pointerup', 'touchstart', 'touchend']) {
      button.addEventListener(name, keepFromViewer, { passive: true });
    }
    button.addEventListener('click', (event) => {
      event.stopPropagation();
      data.src = withRetryMark(data.src ?? '', Date.now());
      viewer.refreshSlideContent(index);
    });
    box.append(text, button);
    return box;
  });
}

// The menu of a long press

function openMenu(viewer: PhotoSwipe, { menu }: ViewerRequest): void {
  const { currIndex, currSlide } = viewer;
  if (!currSlide || menu === false) return;
  if (!menu) {
    const { src = '' } = currSlide.data;
    const save = { label: tMobile('viewer.saveToGallery'), onSelect: () => void saveWithToast(src, 'image') };
    showActionSheet({ items: [save], cancelText: t('cancel') });
    return;
  }
  const { forward, save, remove } = menu;
  /** These lead to a page, which the viewer would hide. */
  const afterClosing = (item: MediaViewerMenuItem) => () => {
    viewer.close();
    item.onSelect(currIndex);
  };
  const items: SheetItem[] = [];
  if (forward) items.push({ ...forward, onSelect: afterClosing(forward) });
  if (save) items.push({ ...save, onSelect: () => save.onSelect(currIndex) });
  if (remove) items.push({ ...remove, danger: true, onSelect: afterClosing(remove) });
  if (items.length > 0) showActionSheet({ items });
}

/** Calls back after a finger has rested on the element; gives the function that stops listening. */
function onLongPress(element: HTMLElement, callback: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  const stop = () => clearTimeout(timer);
  const listening = new AbortController();
  const options = { signal: listening.signal, passive: true };
  element.addEventListener(
    'touchstart',
    ({ touches: [touch, second] }) => {
      stop();
      if (!touch || second) return;
      start = { x: touch.clientX, y: touch.clientY };
      timer = setTimeout(callback, readCssTime('--vrel-duration-long-press', LONG_PRESS_MS));
    },
    options,
  );
  element.addEventListener(
    'touchmove',
    ({ touches: [touch] }) => {
      if (touch && Math.hypot(touch.clientX - start.x, touch.clientY - start.y) > LONG_PRESS_MOVE_PX) stop();
    },
    options,
  );
  element.addEventListener('touchend', stop, options);
  element.addEventListener('touchcancel', stop, options);
  return () => {
    stop();
    listening.abort();
  };
}

function addMenu(viewer: PhotoSwipe, request: ViewerRequest): void {
  const { menu } = request;
  /** The finger that opened the menu is still down: lifting it is no tap. */
  let menuFinger = false;
  const open = () => {
    menuFinger = true;
    openMenu(viewer, request);
  };
  viewer.on('pointerDown', () => {
    menuFinger = false;
  });
  for (const action of ['tapAction', 'imageClickAction', 'bgClickAction', 'doubleTapAction'] as const) {
    viewer.on(action, (event) => {
      const onVideo = event.originalEvent.target instanceof HTMLVideoElement;
      if (menuFinger || onVideo) event.preventDefault();
    });
  }

  let stopLongPress = () => {};
  viewer.on('bindEvents', () => {
    const { element } = viewer;
    if (!element) return;
    // Safari on phones raises no menu event; without a menu of ours it offers its own for the picture.
    if (isIos && menu !== false) {
      if (menu?.remove) stopLongPress = onLongPress(element, open);
      return;
    }
    element.addEventListener('contextmenu', (event) => {
      if (menu === undefined && viewer.currSlide && isVideo(viewer.currSlide.data)) return;
      event.preventDefault();
      open();
    });
  });
  viewer.on('destroy', () => stopLongPress());
}

/** PhotoSwipe takes no wish to close while it opens: that one is granted as soon as it has. */
function closeAlsoWhileOpening(viewer: PhotoSwipe): void {
  const close = viewer.close.bind(viewer);
  viewer.close = () => {
    if (viewer.opener.isOpen) close();
    else viewer.on('initialZoomInEnd', close);
  };
}

export function showPhotoViewer(request: ViewerRequest): void {
  const { entries, index, life, host, onClosed } = request;
  const viewer = new PhotoSwipe({
    dataSource: entries.map(({ type = 'image', ...entry }) => ({ ...entry, type })),
    index: clamp(index, 0, entries.length - 1),
    appendToEl: host,
    mainClass: 'vq-viewer',
    bgOpacity: 1,
    showHideAnimationType: 'fade',
    showAnimationDuration: 150,
    hideAnimationDuration: 150,
    loop: false,
    preload: [1, 1],
    initialZoomLevel,
    zoom: false,
    close: false,
    counter: false,
    closeOnVerticalDrag: true,
    pinchToClose: true,
    tapAction: 'close',
    imageClickAction: 'close',
    bgClickAction: 'close',
    doubleTapAction: 'zoom',
    trapFocus: false,
    errorMsg: tMobile('viewer.loadFailed'),
    closeTitle: tMobile('uirClose'),
    zoomTitle: tMobile('viewer.zoom'),
    arrowPrevTitle: t('moments.viewer.previous'),
    arrowNextTitle: t('moments.viewer.next'),
  });
  closeAlsoWhileOpening(viewer);
  addVideos(viewer);
  addRetry(viewer);
  showLongPictures(viewer);
  addMenu(viewer, request);
  viewer.on('loadComplete', (event) => {
    if (!event.isError) correctSize(event);
  });
  viewer.on('keydown', (event) => {
    // what lies over the viewer has them
    if (isLayerReachable()) event.preventDefault();
  });
  // What was on its way has left this device by now, and with it its address there.
  viewer.addFilter('itemData', (data, index) =>
    data.src?.startsWith('blob:') ? Object.assign(data, life?.entryAt(index)) : data,
  );
  const closeWhenGone = () => {
    if (life?.isGone(viewer.currIndex)) viewer.close();
  };
  viewer.on('change', closeWhenGone);
  const stopWatching = life?.watch(closeWhenGone);
  const uncover = coverLayers();
  const unregister = registerFullscreenLayer({
    bars: VIEWER_BARS,
    backPriority: BACK_PRIORITY.viewer,
    onBack: () => {
      viewer.close();
      return true;
    },
  });
  // While it fades, what lies below can be seen already: whoever taps means that. The styles let taps through.
  viewer.on('close', () => {
    viewer.element?.setAttribute('data-closing', 'true');
    stopWatching?.();
    unregister();
    uncover();
    onClosed();
  });
  // once more, for the focus: only now has it left the viewer
  viewer.on('destroy', uncover);
  viewer.init();
  viewer.element?.setAttribute('aria-label', tMobile('imageSend.title'));
  viewer.element?.focus({ preventScroll: true });
}
