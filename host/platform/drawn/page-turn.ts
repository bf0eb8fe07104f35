/**
 * Acts on what the user did if the page leaves it to the browser: after the page's last handler, even
 * when one of them kept the event from going further up. Only events of interest cost anything.
 */
export function afterPage<Type extends keyof WindowEventMap>(
  type: Type,
  isOurs: (event: WindowEventMap[Type]) => boolean,
  act: (event: WindowEventMap[Type]) => void,
): void {
  let turn: AbortController | undefined;

  function begin(event: WindowEventMap[Type]) {
    turn?.abort();
    if (!event.isTrusted || !isOurs(event)) return;
    const current = new AbortController();
    turn = current;
    const end = () => {
      current.abort();
      if (!event.defaultPrevented) act(event);
    };
    const endIfStopped = () => {
      if (event.cancelBubble) end();
    };
    // Added now, each of them comes after the page's own handlers on the same node.
    const { signal } = current;
    for (const node of event.composedPath()) {
      node.addEventListener(type, endIfStopped, { signal, capture: true });
      node.addEventListener(type, endIfStopped, { signal });
    }
    window.addEventListener(type, end, { signal });
  }
  window.addEventListener(type, begin, { capture: true });
}
