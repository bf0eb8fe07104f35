import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { RunReport } from '#page/run-engine/reports.ts';
import { reloadTriggersInAllTabs } from '../trigger-queries.ts';
import { deleteTrigger, fetchTriggers } from '../triggers-api.ts';

/**
 * Deletes the automations that the cloud has kept without their sessions. Never throws. One that is missed is
 * deleted when it is due.
 */
export async function deleteTriggersOf({
  projectIds,
}: RunReport<'sessionsDeleted'>): Promise<void> {
  const triggers = await answerInTime(fetchTriggers()).catch(() => []);
  const left = triggers.filter(({ project_id }) => projectIds.includes(project_id));
  await Promise.all(
    left.map(({ id, name }) =>
      deleteTrigger(id).catch(() =>
        toast.error(translate('triggers.failed-to-delete'), { description: name }),
      ),
    ),
  );
  void reloadTriggersInAllTabs();
}
