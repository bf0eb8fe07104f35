import { readFile } from 'node:fs/promises';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';

/** A bundle with everything that can be given to agents, as its author has it on disk. */
export async function kitchenFiles(): Promise<Record<string, string>> {
  // Resolved against this module, so the working directory doesn't matter.
  const server = await readFile(new URL('oven.mjs', import.meta.url), 'utf8');
  // The backslash keeps OVEN_KEY as a literal placeholder in the JSON, under the name that
  // secretSlots lists below. HEAT is a plain value.
  return {
    'instructions/worker.md': 'Always wear an apron.',
    'skills/bread/SKILL.md':
      '---\nname: Bread\ndescription: Bakes bread\n---\nKnead for ten minutes.',
    'context/shelves.md': 'The flour is on the left.',
    'mcp/oven.json': JSON.stringify({
      command: 'node',
      args: ['bundle://mcp/oven.mjs'],
      env: { OVEN_KEY: `\${OVEN_KEY}`, HEAT: '200' },
    }),
    'mcp/oven.mjs': server,
  };
}

/** Adds these files to a profile. */
export function withKitchen(document: WorkspaceConfiguration): WorkspaceConfiguration {
  // Has to match the id of the agent below, as both the skill and the server are assigned by it.
  const assignTo = ['cook'];
  return {
    ...document,
    spec: {
      ...document.spec,
      environment: { variables: [{ name: 'PANTRY', required: true, sensitive: true }] },
      instructions: { worker: 'bundle://instructions/worker.md' },
      context: [
        { id: 'shelves', kind: 'bundle_asset', path: 'bundle://context/shelves.md' },
        { id: 'recipes', kind: 'local_path_slot', slot: 'recipes' },
      ],
      // The standalone cloud doesn't offer this connector.
      connectors: [
        { id: 'shop', connector: 'grocer', connectionSlot: 'grocer', requiredGrants: [] },
      ],
      agents: [{ id: 'cook', role: 'worker', modelProfile: 'default' }],
      skills: [{ ref: 'bundle://skills/bread/SKILL.md', assignTo }],
      mcpServers: [
        { id: 'oven', definition: 'bundle://mcp/oven.json', secretSlots: ['OVEN_KEY'], assignTo },
      ],
    },
  };
}
