import { loadHomePage, type SessionScreen } from '#page/home/index.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { deleteAndLeaveSession, openSession } from '#page/workspace/index.ts';

const HomePage = shownWhenLoaded(loadHomePage);
const SESSION_SCREEN: SessionScreen = { openSession, deleteSession: deleteAndLeaveSession };

export default function HomeScreen() {
  return <HomePage sessionScreen={SESSION_SCREEN} />;
}
