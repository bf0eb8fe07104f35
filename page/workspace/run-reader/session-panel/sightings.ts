import { normalizeRichUrl } from '#page/kit/rich-text.ts';
import type { TimelineNode } from '#page/run-engine/events/index.ts';
import { perNode } from './per-node.ts';
import {
  byCurrency,
  type SessionEnvironment,
  type SessionItem,
  type SessionResource,
} from './session-items.ts';
import { type SessionRun, timeOfNode } from './session-runs.ts';

/** Where the agents have worked. */
export function deriveEnvironments(runs: readonly SessionRun[]): SessionEnvironment[] {
  const seen = collect(runs, environmentsOf);
  return seen.sort((one, other) => byCurrency(one, other) || (one.label < other.label ? -1 : 1));
}

/** The links that the session mentions. */
export function deriveResources(runs: readonly SessionRun[]): SessionResource[] {
  const seen = collect(runs, linksIn);
  return seen.sort((one, other) => byCurrency(one, other) || other.updatedAt - one.updatedAt);
}

type Sighting<Thing> = Thing & SessionItem & { taskId: string };

/** Each thing once, and as part of the current run if it has appeared there. */
function collect<Thing extends { id: string }>(
  runs: readonly SessionRun[],
  thingsIn: (node: TimelineNode) => Thing[],
): Sighting<Thing>[] {
  const seen = new Map<string, Sighting<Thing>>();
  for (const run of runs) {
    for (const node of run.nodes) {
      for (const thing of thingsIn(node)) {
        const time = timeOfNode(node, run);
        const known = seen.get(thing.id);
        const updatedAt = Math.max(time, known?.updatedAt ?? 0);
        if (known && !(known.historical && run.isCurrent)) {
          known.updatedAt = updatedAt;
          continue;
        }
        const createdAt = known?.createdAt ?? time;
        const { runId: taskId, isCurrent } = run;
        seen.set(thing.id, { ...thing, taskId, historical: !isCurrent, createdAt, updatedAt });
      }
    }
  }
  return [...seen.values()];
}

const environmentsOf = perNode((node: TimelineNode) => {
  if (node.kind !== 'activity') return [];
  const { activityType, title, toolkitName, methodName } = node;
  const text = [activityType, title, toolkitName, methodName].join(' ').toLowerCase();
  const labels = [
    /terminal|shell/.test(text) && 'Terminal',
    /browser|search|scrape/.test(text) && 'Browser',
    /sub.?agent|remote/.test(text) && 'Remote environment',
  ] as const;
  return labels.flatMap((label) => (label ? { id: label.toLowerCase(), label } : []));
});

/** Brackets belong to a link only in pairs. Chinese and Japanese texts go on without a space. */
const LINK =
  /https?:\/\/(?:\([^\s<>"'`()]*\)|[^\s<>"'`)\]}“”‘’「」『』【】《》（），。、；：！？])+/gi;

const linksIn = perNode((node: TimelineNode) => {
  const links = textsOf(node).join('\n').match(LINK) ?? [];
  // What follows may end the sentence, or what Markdown makes bold.
  const urls = links.flatMap((link) => normalizeRichUrl(link.replace(/[.,;:!?*_~]+$/, '')) ?? []);
  return [...new Set(urls)].map((url) => ({ id: `url:${url}`, url, label: urlLabel(url) }));
});

function textsOf(node: TimelineNode): (string | undefined)[] {
  switch (node.kind) {
    case 'message':
      // A link may be half written.
      return node.status === 'streaming' ? [] : [node.content];
    case 'notice':
      return [node.title, node.content];
    case 'interaction':
      // A question for approval holds the command, and with it any address in a script.
      return node.interactionType === 'approval' ? [] : [node.prompt, node.response];
    case 'plan':
    case 'step':
      return [node.title, node.summary];
    case 'activity':
      return [node.title, node.detail, node.output];
    case 'artifact':
      return [node.path];
    // Why a run failed is told by the application, perhaps with an address as an example.
    case 'run_status':
    case 'unknown':
      return [];
  }
}

/** Without the parts that mean nothing to people. */
function urlLabel(url: string): string {
  const { hostname, pathname } = new URL(url);
  return hostname + pathname.replace(/\/$/, '');
}
