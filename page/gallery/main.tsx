/*
 * Starts the gallery page. It collects the section components, copies the mode and theme asked for
 * in the address into the auth store, and then renders the control bar above the sections. The
 * store is set before the first render, so the bar already shows the requested choice when it
 * appears.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { type ComponentType, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { ThemeProvider } from '#page/kit/theme/theme-provider.tsx';
import { Controls } from './controls.tsx';
import './gallery.css';

/** Each file has one group of components as its default export. The file name is the heading. */
const sections = import.meta.glob<ComponentType>('./sections/*.tsx', {
  eager: true,
  import: 'default',
});

function Gallery() {
  return (
    <ThemeProvider>
      <Controls />
      <main className="mx-auto flex max-w-6xl flex-col gap-12 px-8 py-10">
        {Object.entries(sections).map(([path, Section]) => (
          <section key={path} className="flex flex-col gap-4">
            <h2 className="font-semibold text-ds-text-section capitalize">{sectionName(path)}</h2>
            <Section />
          </section>
        ))}
      </main>
    </ThemeProvider>
  );
}

/**
 * The g flag lets one pattern cut both ends, the folders and the extension:
 * './sections/chat-messages.tsx' becomes 'chat messages'.
 */
function sectionName(path: string): string {
  return path.replace(/^.*\/|\.tsx$/g, '').replaceAll('-', ' ');
}

// Any theme can be opened by its address: gallery.html?mode=dark&theme=claw
const asked = new URLSearchParams(location.search);
const { setAppearanceMode, setColorThemeForMode } = authStore.getState();
const mode = asked.get('mode');
// Another value, 'system' included, leaves the store's mode as it is.
if (mode === 'light' || mode === 'dark') setAppearanceMode(mode);
const theme = asked.get('theme');
// The id is set for both modes, so it applies whichever one is shown.
if (theme) {
  setColorThemeForMode('light', theme);
  setColorThemeForMode('dark', theme);
}

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');
createRoot(root).render(
  <StrictMode>
    <QueryClientProvider client={new QueryClient()}>
      <Gallery />
    </QueryClientProvider>
  </StrictMode>,
);
