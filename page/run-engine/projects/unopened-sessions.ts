import type { RunRecord } from '#api/backend.ts';
import { fetchProjectRuns } from '../events/index.ts';
import type { ProjectStoreApi } from './project-state.ts';
import { makeNavLead, type NavLead } from './session-status.ts';

const LOOK_AGAIN_MS = 10_000;
/** The shorter pause while the backend is still starting. */
const TRY_AGAIN_MS = 2000;

/**
 * After a reload, runs may continue in sessions that haven't been opened since. No chat knows their
 * state, and neither does the cloud. Returns a function that adds such sessions; each is polled until
 * its run ends.
 */
export function createUnopenedSessions({ getState: get }: ProjectStoreApi) {
  const atWork = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isLooking = false;

  const isUnopened = (id: string) => get().projects[id]?.chat === null;

  async function look(): Promise<void> {
    isLooking = true;
    let delay = LOOK_AGAIN_MS;
    // One at a time, because the page has few connections to the backend.
    for (const id of atWork) {
      if (!isUnopened(id)) {
        atWork.delete(id);
        continue;
      }
      const { runs } = await fetchProjectRuns(id).catch(() => ({ runs: null }));
      // The backend is unavailable, so asking about the others is pointless.
      if (!runs) {
        delay = TRY_AGAIN_MS;
        break;
      }
      const lead = leadOf(runs);
      if (lead) get().setProjectNavLeads({ [id]: lead });
      if (!lead || lead.kind === 'finished' || lead.kind === 'error') atWork.delete(id);
    }
    isLooking = false;
    if (atWork.size > 0) timer = setTimeout(look, delay);
  }

  return (projectIds: string[]): void => {
    for (const id of projectIds) atWork.add(id);
    if (isLooking || atWork.size === 0) return;
    clearTimeout(timer);
    void look();
  };
}

function leadOf(runs: RunRecord[]): NavLead | undefined {
  const [newest] = [...runs].sort((one, other) => other.updated_at - one.updated_at);
  switch (newest?.status) {
    case 'pending':
    case 'running':
      return makeNavLead('running', true);
    case 'waiting_for_user':
    case 'interrupted':
      return makeNavLead('hitl');
    case 'completed':
      return makeNavLead(newest.has_failed_subtask ? 'error' : 'finished');
    case 'failed':
      return makeNavLead('error');
    default:
      return undefined;
  }
}
