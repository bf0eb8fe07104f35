/*
 * Draws a small, lifeless picture of an agent's work and lays one button over it that opens the
 * agent's workspace. Pictures from its browser views come first, whatever its type; without them,
 * a document agent gets the file browser and a developer agent its terminals. Where none of these
 * has anything to show, nothing is drawn, not even the frame.
 */
import type { ReactNode } from 'react';
import { FolderBrowser } from '#page/files/index.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { useAgentViews } from '../../browser-views/open-views.ts';
import { agentName } from '../../run-reader/index.ts';
import { AgentOutputTerminal } from '../terminal/agent-output-terminal.tsx';
import { showWorkspace } from '../workspaces.ts';

const MOST_TILES = 4;

/** What the agent's workspace shows, small. A click opens it. */
export function WorkerPreview({ task, agent }: { task: ShownTask; agent: TaskAgent }) {
  const { agent_id: agentId, type, tasks } = agent;
  // Views without a picture are dropped before the cut to four, so they take no tile from those
  // that have one.
  const pictured = useAgentViews(task.taskId, agent).views.filter(({ img }) => img);
  let preview: ReactNode = null;
  if (pictured.length > 0) {
    preview = (
      <Tiles>
        {pictured.slice(0, MOST_TILES).map(({ id, img }) => (
          <img key={id} src={img} alt="" className="size-full min-h-0 rounded-field object-cover" />
        ))}
      </Tiles>
    );
  } else if (type === 'document_agent' && tasks.length > 0) {
    // 900 by 500 pixels at 0.36 give 324 by 180, which is just the height of the frame below.
    // Change one and the other has to follow.
    preview = (
      <Miniature className="h-[500px] w-[900px] scale-[0.36]">
        <FolderBrowser />
      </Miniature>
    );
  } else if (type === 'developer_agent') {
    const terminals = tasks.filter(({ terminal }) => terminal?.length).slice(0, MOST_TILES);
    // With no output yet this is false rather than null, which the check for an empty preview
    // catches as well.
    preview = terminals.length > 0 && (
      <Tiles>
        {terminals.map(({ id, terminal = [] }) => (
          <div key={id} className="relative min-h-0 overflow-hidden rounded-field">
            <Miniature className="h-[250%] w-[250%] scale-40">
              <AgentOutputTerminal content={terminal} />
            </Miniature>
          </div>
        ))}
      </Tiles>
    );
  }
  if (!preview) return null;

  // The content is inert, so its own buttons and terminals take neither focus nor clicks; the
  // button above it is the one thing to reach, and carries the agent's name because it has no
  // text.
  return (
    <div className="relative mx-3 h-[180px] shrink-0 overflow-hidden rounded-card bg-ds-neutral-subtle-default">
      <div inert aria-hidden className="size-full">
        {preview}
      </div>
      <button
        type="button"
        aria-label={agentName(agent)}
        onClick={() => showWorkspace(task, agentId)}
        className={joinClassNames(
          'absolute inset-0 z-10 cursor-pointer rounded-card transition-colors hover:bg-black/10',
          FOCUS_RING_CLASS,
          '-outline-offset-2',
        )}
      />
    </div>
  );
}

function Tiles({ children }: { children: ReactNode[] }) {
  // One tile fills the frame, two share a row, three or four make two rows of two. With three, a
  // plain block fills the fourth place.
  const count = children.length;
  return (
    <div
      className={joinClassNames(
        'grid size-full gap-1',
        count > 1 && 'grid-cols-2',
        count > 2 && 'grid-rows-2',
      )}
    >
      {children}
      {count === 3 && <div className="rounded-field bg-ds-neutral-default-default" />}
    </div>
  );
}

/** Drawn at the size that the content is made for. */
function Miniature({ className, children }: { className: string; children: ReactNode }) {
  // Scaling starts at the top left corner, where the box is pinned; from the centre it would drift
  // away from the edges. A terminal's 250% at 0.4 is again 100% of its tile.
  return (
    <div
      dir="ltr"
      className={joinClassNames('absolute top-0 left-0 flex origin-top-left', className)}
    >
      {children}
    </div>
  );
}
