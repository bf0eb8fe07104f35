/*
 * Runs the page's startup as one synchronous sequence: registrations and links between stores come
 * first, then the account check, the automations, the outbox and the following of other tabs. No
 * call is awaited here, so asynchronous work that one of them begins may still be under way when
 * the next one runs.
 */
import { startAutomations } from '#page/automations/index.ts';
import { loadSourceCodeViewer } from '#page/files/index.ts';
import {
  authStartupCheck,
  followOtherTabs,
  getAuthStore,
} from '#page/foundation/account/auth-store.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { registerUserSpaces } from '#page/foundation/account/user-spaces.ts';
import { startOutbox } from '#page/foundation/requests/outbox.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { registerSourceCodeViewer } from '#page/kit/markdown/lazy-source-code-viewer.tsx';
import '#page/memory/index.ts';
import { loadActiveLinks } from '#page/remote-control/index.ts';
import { connectRuns } from '#page/run-engine/chat/index.ts';
import { startSending } from '#page/run-engine/control/index.ts';
import { projectStore, startProjects } from '#page/run-engine/projects/index.ts';
import { forgetSkills } from '#page/skills/index.ts';
import { markWrittenFiles } from '#page/workspace/index.ts';
import { prepareScreens } from './prepare-screens.ts';

/** Connects the stores to each other, then loads the signed-in user's data. */
export function startStores(): void {
  // Now, not only once the screens around them are rendered.
  if (getAuthStore().token) prepareScreens();
  registerUserSpaces(getSpaceStore());
  startProjects();
  connectRuns({ projects: projectStore, notices: toast });
  startSending();
  markWrittenFiles();
  registerUserCache(async () => forgetSkills());
  // The links are loaded when this callback runs, not at startup. Both steps are awaited in turn,
  // so the callback's promise rejects if the loading fails.
  registerUserCache(async () => (await loadActiveLinks()).revokeAllLinks());
  // Hands over the loader uncalled, which leaves the moment of loading to the receiver.
  registerSourceCodeViewer(loadSourceCodeViewer);
  authStartupCheck();
  startAutomations();
  startOutbox();
  followOtherTabs();
}
