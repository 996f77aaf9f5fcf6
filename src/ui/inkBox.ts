/** The alpha of a computed colour. */
function alphaOf(color: string): number {
  if (!color || color === 'transparent') return 0;
  // Computed colours name the alpha only when it is not 1: "rgba(0, 0, 0, 0.5)" has four numbers
  // and gives 0.5, "rgb(1, 2, 3)" has three and gives 1.
  const parts = color.match(/[\d.]+%?/g) ?? [];
  return parts.length === 4 ? Number.parseFloat(parts[3] ?? '1') : 1;
}

const PAINTED_TAGS = new Set(['img', 'input', 'textarea', 'canvas', 'video', 'select']);
const SIDES = ['Top', 'Right', 'Bottom', 'Left'] as const;

/**
 * Judges the element's own box only; its children and text are measured separately. A border
 * counts when one side has a width, a style and a visible colour together.
 */
function paints(element: Element, style: CSSStyleDeclaration): boolean {
  return (
    // a drawing may reach past its box
    element instanceof SVGElement ||
    PAINTED_TAGS.has(element.tagName.toLowerCase()) ||
    alphaOf(style.backgroundColor) > 0 ||
    style.backgroundImage !== 'none' ||
    style.boxShadow !== 'none' ||
    SIDES.some(
      (side) =>
        Number.parseFloat(style[`border${side}Width`]) > 0 &&
        style[`border${side}Style`] !== 'none' &&
        alphaOf(style[`border${side}Color`]) > 0,
    )
  );
}

interface InkBox {
  top: number;
  bottom: number;
}

/** From the first to the last thing that can be seen in an element, in pixels from its top. */
export function measureInkBox(root: Element): InkBox | undefined {
  // The limits start crossed, so they stay crossed if nothing is included.
  let top = Number.POSITIVE_INFINITY;
  let bottom = Number.NEGATIVE_INFINITY;
  const include = (rect: DOMRect) => {
    if (!rect.width || !rect.height) return;
    top = Math.min(top, rect.top);
    bottom = Math.max(bottom, rect.bottom);
  };
  const visit = (element: Element) => {
    const style = getComputedStyle(element);
    const isHidden = style.display === 'none' || style.visibility === 'hidden' || style.opacity === '0';
    // Returns before the children are visited, so the whole subtree is left out.
    if (isHidden || element.hasAttribute('data-center-exclude') || element.classList.contains('vq-sr-only')) return;
    // The root's own background does not count, otherwise the result would simply be its box.
    if (element !== root && paints(element, style)) include(element.getBoundingClientRect());
    for (const node of element.childNodes) {
      if (node instanceof Element) visit(node);
      else if (node.nodeType === Node.TEXT_NODE && node.textContent?.trim()) {
        // A text node has no box of its own; a range gives one rectangle for each piece of a line.
        const range = document.createRange();
        range.selectNodeContents(node);
        for (const rect of range.getClientRects()) include(rect);
      }
    }
  };
  visit(root);
  if (top > bottom) return undefined;
  const origin = root.getBoundingClientRect().top;
  // With the root at 100 and ink from 112 to 140, the result is 12 to 40.
  return { top: top - origin, bottom: bottom - origin };
}
