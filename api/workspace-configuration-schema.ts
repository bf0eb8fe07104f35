/*
 * Checks a profile against a schema and mends it by the paths of what failed. The parsed output
 * isn't used: only the paths are kept, and the original document is walked along them, so sound
 * values and unknown fields pass through as they were. Where the damage lies, an array loses the
 * entry, and an object takes the field from a second profile, which therefore has to be sound
 * itself.
 */
import * as z from 'zod/mini';
import type { WorkspaceConfiguration } from './workspace-configuration.ts';

// The page loads this only to install bundles: nothing that it starts with needs zod.

const text = z.string();
const texts = z.array(text);

/**
 * The annotation makes the compiler reject a schema that lacks a required field of the interface
 * or gives it another type.
 */
const configuration: z.ZodMiniType<WorkspaceConfiguration> = z.looseObject({
  metadata: z.looseObject({ id: text, name: text, revision: z.int() }),
  spec: z.looseObject({
    permissions: z.looseObject({ profile: text }),
    git: z.looseObject({ enabled: z.boolean(), remotePolicy: text }),
    models: z.record(text, z.looseObject({ modelRef: text, thinkingEffort: text })),
    environment: z.optional(
      z.looseObject({
        variables: z.array(
          z.looseObject({
            name: text,
            description: z.optional(text),
            required: z.boolean(),
            sensitive: z.boolean(),
            example: z.optional(text),
          }),
        ),
      }),
    ),
    instructions: z.record(text, text),
    context: z.array(
      z.looseObject({
        id: text,
        kind: z.enum([
          'local_path_slot',
          'bundle_asset',
          'inline',
          'connection_query',
          'artifact_ref',
          'memory_scope',
        ]),
        sharing: z.optional(z.enum(['reference_only', 'bundled', 'authorized_artifact'])),
        slot: z.optional(text),
        path: z.optional(text),
        content: z.optional(text),
        query: z.optional(z.record(text, z.unknown())),
      }),
    ),
    agents: z.array(z.looseObject({ id: text, role: text, modelProfile: text })),
    skills: z.array(z.looseObject({ ref: text, assignTo: texts })),
    connectors: z.array(
      z.looseObject({ id: text, connector: text, connectionSlot: text, requiredGrants: texts }),
    ),
    mcpServers: z.array(
      z.looseObject({ id: text, definition: text, secretSlots: texts, assignTo: texts }),
    ),
  }),
});

type Path = readonly PropertyKey[];

/**
 * Lists the places that are missing or have the wrong type. Unknown fields, references to nothing
 * and repeated ids are no damage.
 */
export function findDamage(document: unknown): Path[] {
  return configuration.safeParse(document).error?.issues.map(({ path }) => path) ?? [];
}

/** Leaves out damaged entries, and takes from `whole` what a profile can't be without. */
export function withoutDamage(
  document: WorkspaceConfiguration,
  whole: WorkspaceConfiguration,
): WorkspaceConfiguration {
  return mend(document, findDamage(document), whole) as WorkspaceConfiguration;
}

/**
 * Goes down one level per call and cuts the first step off each path. For spec, skills, 1, ref it
 * passes through spec and skills, then drops the whole entry 1.
 */
function mend(value: unknown, damage: Path[], whole: unknown): unknown {
  if (damage.length === 0) return value;
  // An empty path means that this value itself is missing or of the wrong type, so there is
  // nothing inside to keep.
  if (damage.some((path) => path.length === 0)) return whole;
  const places = new Set(damage.map(([first]) => first));
  // The paths hold indexes of the original array, so all damaged entries must go in one pass.
  if (Array.isArray(value)) return value.filter((_, index) => !places.has(index));
  const entries = Object.entries(Object(value)).filter(([name]) => !places.has(name));
  // Only names that the second profile has are restored. Another damaged field, such as an extra
  // model, stays out with everything in it.
  for (const [name, one] of Object.entries(Object(whole))) {
    const inside = damage.filter(([first]) => first === name).map(([, ...rest]) => rest);
    if (places.has(name)) entries.push([name, mend(Object(value)[name], inside, one)]);
  }
  return Object.fromEntries(entries);
}
