import { isIos } from '@/base/runtime';
import { delay } from '@/base/timers';
import { holdReload } from '@/store/reloadHold';
import { showActionSheet } from '@/ui/feedback';
import { acceptFor, withUsualEnding } from './mediaFormats';

const KEEP_MAX_FILE_BYTES = 32 * 1024 * 1024;
const KEEP_BUDGET_BYTES = 64 * 1024 * 1024;
const KEEP_RETRY_MS = 300;

type PickSource = 'album' | 'camera';

interface PickRequest {
  kind: 'image' | 'video';
  source: PickSource;
  /** extensions */
  whitelist: readonly string[];
  /** from the album only */
  multiple?: boolean;
  /** The user has chosen so many files; a phone may have to fetch them from elsewhere first. */
  onChosen?: (count: number) => void;
}

// Keeping picked files readable

interface KeepOptions {
  wait?: (ms: number) => Promise<void>;
  onFail?: (name: string, error: unknown) => void;
}

async function keepFile(file: File, { wait = delay, onFail }: KeepOptions): Promise<File | undefined> {
  const read = () => file.arrayBuffer();
  try {
    const bytes = await read().catch(async () => {
      await wait(KEEP_RETRY_MS);
      return read();
    });
    return new File([bytes], file.name, { type: file.type, lastModified: file.lastModified });
  } catch (error) {
    onFail?.(file.name, error);
    return undefined;
  }
}

/** Phones take a picked file back when its picker has gone: those that fit are read into memory at once. */
export async function materializeFiles(files: readonly File[], options: KeepOptions = {}): Promise<File[]> {
  const kept: File[] = [];
  let budget = KEEP_BUDGET_BYTES;
  for (const file of files) {
    const fits = file.size <= KEEP_MAX_FILE_BYTES && file.size <= budget;
    const copy = fits ? await keepFile(file, options) : undefined;
    if (copy) budget -= file.size;
    kept.push(copy ?? file);
  }
  return kept;
}

// The system's own picker

/** Older browsers may not tell that a picker was left without a choice; both came with Chromium 113. */
const TELLS_OF_CANCEL = 'size' in URLSearchParams.prototype;

/** Until a slow phone shows its picker: half of a double tap still reaches the page. */
const PICKER_OPENS_MS = 1500;

/** Ends the pick that is still open. */
let endPendingPick = () => {};

interface PickerOptions extends Pick<PickRequest, 'multiple' | 'onChosen'> {
  accept: string;
  capture?: boolean;
  materialize?: boolean;
}

function createInput({ accept, multiple = false, capture }: PickerOptions): HTMLInputElement {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = multiple;
  if (capture) input.setAttribute('capture', 'environment');
  input.tabIndex = -1;
  input.setAttribute('aria-hidden', 'true');
  input.style.cssText = 'position:fixed;top:0;left:0;opacity:0;pointer-events:none';
  return input;
}

const warnUnread = (name: string, error: unknown) => console.warn('[media] picked file stays unread', name, error);

/** Gives an empty list when nothing was picked. */
function openFilePicker(options: PickerOptions): Promise<File[]> {
  endPendingPick();
  return new Promise((resolve) => {
    const input = createInput(options);
    // A page that reloads while the picker or camera is open never gets the file.
    const releaseReload = holdReload();
    const settle = (files: File[]) => {
      releaseReload();
      if (endPendingPick === cancel) endPendingPick = () => {};
      input.remove();
      resolve(files);
    };
    const cancel = () => settle([]);
    endPendingPick = cancel;
    input.addEventListener('cancel', cancel);
    // whoever touches the page again has left the picker
    const listen = () => window.addEventListener('pointerdown', releaseReload, { once: true });
    const opening = TELLS_OF_CANCEL ? undefined : setTimeout(listen, PICKER_OPENS_MS);
    input.addEventListener('change', async () => {
      clearTimeout(opening);
      window.removeEventListener('pointerdown', releaseReload);
      const chosen = Array.from(input.files ?? []);
      options.onChosen?.(chosen.length);
      const files = await Promise.all(chosen.map(withUsualEnding));
      if (!options.materialize || files.length === 0) settle(files);
      else materializeFiles(files, { onFail: warnUnread }).then(settle, () => settle(files));
    });
    document.body.append(input);
    try {
      input.click();
    } catch {
      cancel();
    }
  });
}

/** iOS converts HEIC photos to JPEG by itself as long as the page does not ask for them. */
function albumExtensions(whitelist: readonly string[]): readonly string[] {
  if (!isIos) return whitelist;
  const others = whitelist.filter((extension) => !/^\.?hei[cf]$/i.test(extension));
  return others.length > 0 ? others : whitelist;
}

/** Photos or videos from the album or the camera; empty when cancelled. */
export function pickMedia({ kind, source, whitelist, multiple, onChosen }: PickRequest): Promise<File[]> {
  const isCamera = source === 'camera';
  return openFilePicker({
    accept: isCamera ? `${kind}/*` : acceptFor(albumExtensions(whitelist)),
    multiple: !isCamera && multiple,
    capture: isCamera,
    materialize: kind === 'image',
    onChosen,
  });
}

export const pickFiles = (request: { accept: string; multiple?: boolean }): Promise<File[]> => openFilePicker(request);

/** One photo or video, taken now. */
export const captureMedia = (): Promise<File[]> => openFilePicker({ accept: 'image/*,video/*', capture: true });

interface SheetPickRequest extends Omit<PickRequest, 'source'> {
  sources?: readonly PickSource[];
  texts: { title?: string; album: string; camera: string };
  onPicked: (files: File[], source: PickSource) => void;
}

/** Asks first where to take the files from, unless there is one place only. */
export function pickMediaWithSheet({ sources = ['album', 'camera'], texts, onPicked, ...request }: SheetPickRequest) {
  const pick = async (source: PickSource) => {
    const files = await pickMedia({ ...request, source });
    if (files.length > 0) onPicked(files, source);
  };
  const [only, second] = sources;
  if (only && !second) {
    void pick(only);
    return;
  }
  const items = sources.map((source) => ({ label: texts[source], onSelect: () => void pick(source) }));
  showActionSheet({ title: texts.title, items });
}
