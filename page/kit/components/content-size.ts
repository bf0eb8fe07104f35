/**
 * Calls back now, whenever the element or one of its children changes size, and whenever something
 * inside it comes or goes. Returns a function that stops watching.
 */
export function watchContentSize(element: HTMLElement, onChange: () => void): () => void {
  const sizes = new ResizeObserver(onChange);
  const watchSizes = () => {
    sizes.disconnect();
    for (const watched of [element, ...element.children]) sizes.observe(watched);
  };
  // Each newly watched size is reported once the browser has laid out the page.
  const children = new MutationObserver(watchSizes);
  children.observe(element, { childList: true, subtree: true });
  watchSizes();
  onChange();

  return () => {
    sizes.disconnect();
    children.disconnect();
  };
}
