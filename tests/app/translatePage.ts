/**
 * Runs in a page before it loads: each text then stands in an element of the browser's own, as a browser's translation
 * leaves it. React goes on with the text that was taken out, unless it stood alone in its element.
 */
export function translatePage(): void {
  const translate = (root: Node) => {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    const texts: Text[] = [];
    while (walker.nextNode()) texts.push(walker.currentNode as Text);
    for (const text of texts) {
      if (!text.data.trim() || text.parentElement?.closest('font, script, style, textarea')) continue;
      const translated = document.createElement('font');
      translated.textContent = text.data;
      text.replaceWith(translated);
    }
  };
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) translate(target instanceof Text ? (target.parentNode ?? target) : target);
    // its own changes
    observer.takeRecords();
  });
  document.addEventListener('DOMContentLoaded', () => {
    translate(document.body);
    observer.observe(document.body, { childList: true, subtree: true, characterData: true });
  });
}
