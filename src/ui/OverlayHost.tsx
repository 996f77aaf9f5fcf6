/** Draws what the feedback service holds; mounted once in the element "vq-overlay-root". */
export function OverlayHost() {
  return null;
}
