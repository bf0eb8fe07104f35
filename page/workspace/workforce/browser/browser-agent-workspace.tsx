/*
 * Switches between two views of a browser agent. Normally it shows the pictures of the agent's
 * pages, a single one filling the area and several in a grid, under a header with the subtask
 * counts. Clicking a picture calls `take` from `useTakenBrowser`, which pauses a running task and
 * yields the taken view. That view then replaces everything with the live browser and a button
 * that gives it back, after which the pictures return.
 */
import { Hand, Undo2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { useConnectedBrowsers } from '#page/browsers/index.ts';
import { Button } from '#page/kit/components/button.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { AgentWebview, TaskAgent } from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { agentOf } from '../../browser-views/find-visitor.ts';
import { useAgentViews } from '../../browser-views/open-views.ts';
import { countSubtaskStates } from '../../chat/messages/task-list/subtask-states.ts';
import { TaskStateFilter } from '../../chat/messages/task-list/task-state-filter.tsx';
import { CardGrid } from '../card-grid.tsx';
import { AgentTitle, WorkspaceHeader } from '../workspace-header.tsx';
import { LiveBrowser } from './live-browser.tsx';
import { useTakenBrowser } from './use-taken-browser.ts';

interface Props {
  task: ShownTask;
  agent: TaskAgent;
  /**
   * Passed on to `useTakenBrowser`, which gives a taken browser back once this becomes false.
   */
  isOpen: boolean;
}

/** Shows what a browser agent sees, and lets the user take over one of its browsers. */
export function BrowserAgentWorkspace({ task, agent, isOpen }: Props) {
  const { t } = useTranslation();
  const { views, areOpen } = useAgentViews(task.taskId, agent);
  const { taken, take, giveBack } = useTakenBrowser(task, isOpen);
  // This return must stay below the hooks above, which have to run on every rendering. `taken` is
  // the view as it was when the user took it, so pictures that arrive later don't reach the live
  // browser.
  if (taken) {
    return (
      <div className="flex min-h-0 flex-1 flex-col gap-3">
        <header className="flex shrink-0 justify-center">
          <Button size="sm" onClick={giveBack}>
            <IconGlyph icon={Undo2} className="rtl:-scale-x-100" />
            {t('chat.give-back-to-agent')}
          </Button>
        </header>
        <LiveBrowser view={taken} />
      </div>
    );
  }

  const counts = countSubtaskStates(agent.tasks);
  // Views without a picture are left out, but the layout goes by the number of all views. One view
  // without a picture gives an empty area, not the text for no page; two views with one picture
  // give a grid with one card.
  const pictured = views.filter(({ img }) => img);
  const [only] = pictured;
  // Once the browsers are no longer open, the last pictures stay visible but can't be clicked.
  const picture = (view: AgentWebview) => (
    <BrowserPicture view={view} onTake={areOpen ? () => take(view) : undefined} />
  );
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3">
      <WorkspaceHeader task={task}>
        <AgentTitle agent={agent} />
        <TaskStateFilter counts={counts} />
      </WorkspaceHeader>
      {views.length === 1 ? (
        <div className="relative min-h-0 flex-1 overflow-hidden rounded-card">
          {only && picture(only)}
        </div>
      ) : (
        <CardGrid
          cards={pictured.map((view) => ({ id: view.id, content: picture(view) }))}
          emptyText={<WithoutView task={task} agentId={agent.agent_id} />}
        />
      )}
    </div>
  );
}

/** Only the application's own browsers can be shown here. Agents prefer those that the user has connected. */
function WithoutView({ task, agentId }: { task: ShownTask; agentId: string }) {
  const { t } = useTranslation();
  // While the list hasn't loaded it counts as empty, which leads to the plain text about no open
  // page.
  const connected = useConnectedBrowsers().list.data ?? [];
  // The selector yields a plain value, not a new array, so store changes that leave the answer as
  // it was cause no rendering.
  const hasOpened = useStore(task.chat, ({ tasks }) => {
    const shown = tasks[task.taskId];
    return shown?.webViewUrls.some(
      ({ processTaskId }) => agentOf(shown, processTaskId) === agentId,
    );
  });
  const isElsewhere = hasOpened && connected.length > 0;
  return t(isElsewhere ? 'workforce.pages-in-connected-browser' : 'workforce.no-open-page');
}

interface PictureProps {
  view: AgentWebview;
  /** Missing for a browser that is no longer there. */
  onTake?: () => void;
}

function BrowserPicture({ view: { img, url }, onTake }: PictureProps) {
  const { t } = useTranslation();
  const picture = <img src={img} alt={url} className="size-full object-contain" />;
  if (!onTake) return picture;
  // The whole picture is the button. The inner one is drawn as a span, since a button can't
  // contain another, and it appears on hover or keyboard focus.
  return (
    <button
      type="button"
      aria-label={t('common.label-value', { label: t('chat.take-control'), value: url })}
      onClick={onTake}
      className={joinClassNames(
        'group/picture relative size-full cursor-pointer',
        FOCUS_RING_CLASS,
        '-outline-offset-2',
      )}
    >
      {picture}
      <span className="absolute inset-0 flex items-center justify-center bg-black/0 opacity-0 transition group-hover/picture:bg-black/40 group-hover/picture:opacity-100 group-focus-visible/picture:bg-black/40 group-focus-visible/picture:opacity-100">
        <Button asChild size="md">
          <span>
            <IconGlyph icon={Hand} />
            {t('chat.take-control')}
          </span>
        </Button>
      </span>
    </button>
  );
}
