/**
 * Runs `act` for events that the page leaves to the browser: after the page's last handler, even if
 * one of them stopped propagation. Other events cost nothing.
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
    // Listeners added now run after the page's own on the same node.
    const { signal } = current;
    for (const node of event.composedPath()) {
      node.addEventListener(type, endIfStopped, { signal, capture: true });
      node.addEventListener(type, endIfStopped, { signal });
    }
    window.addEventListener(type, end, { signal });
  }
  window.addEventListener(type, begin, { capture: true });
}
