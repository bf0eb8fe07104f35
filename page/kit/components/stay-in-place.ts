/**
 * Lets a menu stay where it opened, though the list behind it moves its button: the user may be about to click.
 * Only a window of another size places it anew. Returns a function that ends it.
 */
export function stayInPlace(menu: HTMLElement): () => void {
  const button = document.getElementById(menu.getAttribute('aria-labelledby') ?? '');
  if (!button) return () => {};
  const measure = () => Element.prototype.getBoundingClientRect.call(button);
  let place = measure();
  const measureAgain = () => {
    place = measure();
  };
  // The menu's place is worked out from the button's whenever that one moves.
  button.getBoundingClientRect = () => place;
  window.addEventListener('resize', measureAgain, { capture: true });
  return () => {
    Reflect.deleteProperty(button, 'getBoundingClientRect');
    window.removeEventListener('resize', measureAgain, { capture: true });
  };
}
