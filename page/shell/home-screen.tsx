import { useEffect } from 'react';
import { loadHomePage, type SessionScreen } from '#page/home/index.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { deleteAndLeaveSession, loadWorkspacePage, openSession } from '#page/workspace/index.ts';

const HomePage = shownWhenLoaded(loadHomePage);
const SESSION_SCREEN: SessionScreen = { openSession, deleteSession: deleteAndLeaveSession };

/** By then the home page is complete. */
const PREPARE_AFTER_MS = 2000;

export default function HomeScreen() {
  useEffect(() => {
    // The screen that the user is likely to open next.
    const timer = setTimeout(() => loadWorkspacePage().catch(() => {}), PREPARE_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  return <HomePage sessionScreen={SESSION_SCREEN} />;
}
