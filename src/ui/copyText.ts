/** Resolves true when the text reached the clipboard; never fails. */
export async function copyText(text: string): Promise<boolean> {
  if (window.isSecureContext) {
    try {
      await navigator.clipboard.writeText(text);
      return true;
    } catch {
      // refused, or no clipboard: the command below still works in many web views
    }
  }
  const { activeElement } = document;
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  area.className = 'vq-offscreen';
  document.body.append(area);
  try {
    area.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    area.remove();
    // the selection took it away
    if (activeElement instanceof HTMLElement) activeElement.focus({ preventScroll: true });
  }
}
