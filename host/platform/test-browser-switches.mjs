/** They make the short visits of tests cheaper, and keep them on this computer. */
export const TEST_BROWSER_SWITCHES = [
  // Otherwise, the browser itself would call its maker.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE *.localhost, EXCLUDE localhost',
  // Otherwise, each page comes with hidden ones: a spare, and two for lists below the address bar.
  '--disable-features=SpareRendererForSitePerProcess,WebUIOmniboxPopup,WebUIOmniboxAimPopup',
  // Optimised scripts wouldn't run long enough to win back the time that optimising them takes.
  '--js-flags=--no-maglev,--no-opt',
];
