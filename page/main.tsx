import { StrictMode, useLayoutEffect } from 'react';
import { createRoot } from 'react-dom/client';
import { BrowserRouter, HashRouter } from 'react-router';
import { tellHostWhoIsSignedIn } from '#page/foundation/account/tell-host.ts';
import { offerSettingsSections } from '#page/foundation/settings-sections.ts';
import { startLanguage } from '#page/foundation/texts/translation.ts';
import { getHost, HostProvider, isWebMode } from './foundation/host.tsx';
import { ConnectionProvider } from './foundation/requests/connection-provider.tsx';
import { TooltipProvider } from './kit/components/tooltip.tsx';
import { calmLastingAnimations } from './kit/lasting-animations.ts';
import { TextDirection } from './kit/text-direction.tsx';
import { ThemeProvider } from './kit/theme/theme-provider.tsx';
import { App } from './shell/app.tsx';
import { reloadForMissingCode } from './shell/missing-code.ts';
import { settingsSections } from './shell/settings-sections.ts';
import './styles.css';

calmLastingAnimations();
reloadForMissingCode();
offerSettingsSections(settingsSections);
tellHostWhoIsSignedIn();
// A device that follows a link has nothing but that.
const isLinkPage = isWebMode() && location.pathname.startsWith('/remote-control/');
if (!isLinkPage) {
  // The sign-in page needs none of them, and must not wait.
  import('./shell/start-stores.ts').then(({ startStores }) => startStores()).catch(console.error);
}
// A table that can't be loaded leaves the page in English.
void startLanguage().catch(console.error).then(render);

function render(): void {
  const root = document.getElementById('root');
  if (!root) throw new Error('The page has no root element');
  // In the window the page is one file at one address, so the route stands in the fragment.
  const Router = isWebMode() ? BrowserRouter : HashRouter;
  // No `Suspense` around the screens: after a fallback React holds the next view back for 300 ms.
  createRoot(root).render(
    <StrictMode>
      <Router>
        <HostProvider host={getHost()}>
          <ConnectionProvider channel={isWebMode() ? 'web' : 'desktop'}>
            <ThemeProvider>
              <TextDirection>
                <TooltipProvider>
                  <App />
                </TooltipProvider>
              </TextDirection>
            </ThemeProvider>
          </ConnectionProvider>
        </HostProvider>
      </Router>
      <ScreenShown />
    </StrictMode>,
  );
}

/**
 * Tells the window that there is something to see. A new version that never does so gives way to the
 * former one.
 */
function ScreenShown() {
  useLayoutEffect(() => window.postMessage({ payload: 'removeLoading' }, '*'), []);
  return null;
}
