/** They make the short visits of tests cheaper. */
export const TEST_BROWSER_SWITCHES = [
  // Otherwise, each page comes with hidden ones: a spare, and two for lists below the address bar.
  '--disable-features=SpareRendererForSitePerProcess,WebUIOmniboxPopup,WebUIOmniboxAimPopup',
  // Optimised scripts wouldn't run long enough to win back the time that optimising them takes.
  '--js-flags=--no-maglev,--no-opt',
];
