/** Of the types that browsers run, those that aren't modules. */
const CLASSIC_SCRIPT_TYPES = new Set(
  'text/javascript application/javascript text/ecmascript application/ecmascript application/x-javascript text/x-javascript application/x-ecmascript text/x-ecmascript text/jscript text/livescript'.split(
    ' ',
  ),
);

function isClassicScript(script: Element): boolean {
  const [type = ''] = (script.getAttribute('type') ?? '').split(';');
  return !type.trim() || CLASSIC_SCRIPT_TYPES.has(type.trim().toLowerCase());
}

/** Models that fill in templates sometimes leave doubled braces, which make a style or script useless. */
export function repairTemplateBraces(report: Document): void {
  const repaired = (text: string) => text.replaceAll('{{', '{').replaceAll('}}', '}');
  for (const style of report.querySelectorAll('style')) {
    if (style.textContent.includes('{{')) style.textContent = repaired(style.textContent);
  }
  for (const script of report.querySelectorAll('script:not([src])')) {
    const text = script.textContent;
    if (!/\{\{|\}\}/.test(text) || !isClassicScript(script) || compiles(text)) continue;
    if (compiles(repaired(text))) script.textContent = repaired(text);
  }
}

/** Runs nothing. */
function compiles(code: string): boolean {
  try {
    new Function(code);
    return true;
  } catch {
    return false;
  }
}

/** Inline scripts use libraries that load without blocking, so they wait until those are there. */
export function deferInlineScripts(report: Document): void {
  let mustWait = false;
  for (const script of report.querySelectorAll('script')) {
    if (script.hasAttribute('src')) {
      mustWait ||= script.matches('[async], [defer], [type=module i]');
    } else if (mustWait && isClassicScript(script) && script.textContent.trim()) {
      // No "<" may start a tag in the code's text.
      const code = JSON.stringify(script.textContent).replaceAll('<', '\\u003c');
      script.textContent = `(${runAfterLoad})(${code})`;
    }
  }
}

// The functions below run in the report.

function runAfterLoad(code: string): void {
  const run = () => {
    const script = document.createElement('script');
    script.text = code;
    document.documentElement.append(script);
    script.remove();
  };
  if (document.readyState === 'complete') run();
  else addEventListener('load', run, { once: true });
}

/** Without an origin the report has no storage, and reading it fails. */
function provideStorage(): void {
  for (const name of ['localStorage', 'sessionStorage']) {
    try {
      void window[name as 'localStorage'];
      continue;
    } catch {
      // Blocked, as expected.
    }
    const entries = new Map<string, string>();
    const value: Storage = {
      get length() {
        return entries.size;
      },
      key: (index) => [...entries.keys()][index] ?? null,
      getItem: (key) => entries.get(String(key)) ?? null,
      setItem: (key, text) => void entries.set(String(key), String(text)),
      removeItem: (key) => void entries.delete(String(key)),
      clear: () => entries.clear(),
    };
    Object.defineProperty(window, name, { configurable: true, value });
  }
}

/**
 * Scrolls to sections, which Chromium would look for at another address, and follows no other link:
 * its address could carry the report's text. In the window the host sees to both.
 */
function keepLinksInside(): void {
  addEventListener('click', (event) => {
    const link = event
      .composedPath()
      .find((one) => one instanceof Element && one.matches('a, area'));
    const reference = (link as Element | undefined)?.getAttribute('href');
    if (!reference || event.defaultPrevented || /^(blob|data|javascript):/i.test(reference)) return;
    event.preventDefault();
    if (reference.startsWith('#')) location.hash = reference;
  });
}

/**
 * Lets the report move the focus only while it has it. The frame's own rule, where the browser knows
 * it, would let it take the keyboard back for seconds after the user has left it.
 */
function keepFocusOutside(): void {
  for (const { prototype } of [HTMLElement, SVGElement]) {
    const { focus } = prototype;
    prototype.focus = function (options) {
      if (document.hasFocus()) focus.call(this, options);
    };
  }
  window.focus = () => {};
}

/** A plain browser ends the whole frame when a report that may connect to nothing makes a call. */
function removeCalls(): void {
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) {
    Reflect.deleteProperty(window, name);
  }
}

/** Nor may its frames make calls, so it has none. No policy forbids those without an address. */
function removeFrames(): void {
  const roots: ParentNode[] = [document];
  const watcher = new MutationObserver(() => {
    for (const root of roots) {
      for (const frame of root.querySelectorAll('iframe, frame')) frame.remove();
    }
  });
  const changes = { childList: true, subtree: true };
  watcher.observe(document, changes);
  const { attachShadow } = Element.prototype;
  Element.prototype.attachShadow = function (options) {
    const root = attachShadow.call(this, options);
    roots.push(root);
    watcher.observe(root, changes);
    return root;
  };
}

export const CALLS_SCRIPT = `(${removeCalls})();(${removeFrames})()`;
export const FOCUS_SCRIPT = `(${keepFocusOutside})()`;
export const LINKS_SCRIPT = `(${keepLinksInside})()`;
export const STORAGE_SCRIPT = `(${provideStorage})()`;
