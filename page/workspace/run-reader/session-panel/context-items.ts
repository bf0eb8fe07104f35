/*
 * Lists the skills and connectors behind the tool calls of the runs, one item for each, together
 * with its calls. A call is first tested for loading or listing skills, and just the rest is
 * matched with connectors. Items are merged by category and normalized label, so the label must be
 * settled before the id is made.
 */
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { findConnector } from './find-connector.ts';
import { normalizeToolkitName } from './names.ts';
import { byCurrency, type SessionContextItem } from './session-items.ts';
import type { SessionRun } from './session-runs.ts';
import { parseSkillNames } from './skill-names.ts';
import type { SessionToolCall } from './tool-calls.ts';

type Used = Pick<SessionContextItem, 'category' | 'label' | 'iconUrl'>;

/** The skills and connectors that the agents have used, with the calls that did so. */
export function deriveContextItems(
  runs: readonly SessionRun[],
  toolCalls: readonly SessionToolCall[],
  skills: readonly { name: string }[],
  connectors: readonly GatewayProvider[],
): SessionContextItem[] {
  const runsById = new Map(runs.map((run) => [run.runId, run]));
  const items = new Map<string, SessionContextItem>();
  for (const call of toolCalls) {
    const run = runsById.get(call.taskId);
    if (!run) continue;
    for (const used of usedBy(call, skills, connectors)) {
      // "PDF Forms" and "pdf_forms" both give skill:pdfforms.
      const id = `${used.category}:${normalizeToolkitName(used.label)}`;
      const fresh = { id, historical: true, createdAt: 0, updatedAt: 0, calls: [], ...used };
      // The label and icon of the first use stay, and later calls just add to the item.
      const item = items.get(id) ?? fresh;
      items.set(id, item);
      // One call may name a skill twice.
      if (item.calls.at(-1) !== call) item.calls.push(call);
      item.historical &&= !run.isCurrent;
      item.createdAt = Math.max(item.createdAt, run.createdAt);
      // Takes the time of the call, whereas createdAt above takes that of the run.
      item.updatedAt = Math.max(item.updatedAt, call.updatedAt);
    }
  }
  return [...items.values()].sort(
    (one, other) => byCurrency(one, other) || (one.label < other.label ? -1 : 1),
  );
}

function usedBy(
  call: SessionToolCall,
  skills: readonly { name: string }[],
  connectors: readonly GatewayProvider[],
): Used[] {
  const kind = skillCallKind(call);
  // Looking at the list of skills uses none of them, and the call must not be taken for a
  // connector either.
  if (kind === 'list') return [];
  if (kind === 'load') {
    // The names may stand in the input or the output, and the input comes first.
    const text = [call.input, call.output].filter(Boolean).join('\n');
    return parseSkillNames(text).map((name) => ({
      category: 'skill',
      label: skillDisplayName(name, skills),
    }));
  }
  const connector = findConnector(call, connectors);
  if (connector) {
    const { displayName, service, iconUrl } = connector;
    return [{ category: 'connector', label: displayName || service, iconUrl }];
  }
  const { toolkitName } = call;
  // Without a match, a toolkit whose name hints at a connector is still shown, under its own name
  // and without an icon, such as "Notes MCP".
  return /mcp|connector/i.test(toolkitName) ? [{ category: 'connector', label: toolkitName }] : [];
}

/** Agents load skills and list them by calls of their own. */
function skillCallKind({ method, toolkitName }: SessionToolCall): 'load' | 'list' | undefined {
  // The method is tested before the toolkit. "load_skill" and "Load Skill" both become "load
  // skill".
  for (const name of [method, toolkitName]) {
    const words = name
      .trim()
      .toLowerCase()
      .replace(/[_\s]+/g, ' ');
    if (words === 'load skill') return 'load';
    if (words === 'list skills') return 'list';
  }
  return undefined;
}

/** Agents may spell the name of a skill in their own way. */
function skillDisplayName(loaded: string, skills: readonly { name: string }[]): string {
  const key = normalizeToolkitName(loaded);
  return skills.find(({ name }) => normalizeToolkitName(name) === key)?.name ?? loaded;
}
