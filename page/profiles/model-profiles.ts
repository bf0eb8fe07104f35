/*
 * Adds, changes, renames and removes the model profiles of a document, returning a new document
 * each time. The profiles are a record, so an operation turns it into entries, edits those and
 * builds the record again. Agents refer to a profile by name, which is why renaming and removing
 * also update the agents in the same step.
 */
import type { ModelProfile, WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { nextIndexedId } from './document.ts';

/** Used by agents that have no profile of their own. It can't be removed or renamed. */
export const DEFAULT_PROFILE = 'default';

export function addModelProfile(document: WorkspaceConfiguration): WorkspaceConfiguration {
  const { models } = document.spec;
  // With `default` and `model_1` present, the new profile is `model_2`. It is appended, so it
  // becomes the last row.
  const name = nextIndexedId('model', Object.keys(models));
  const added = { modelRef: 'provider://default', thinkingEffort: 'medium' };
  return withModels(document, [...Object.entries(models), [name, added]]);
}

/**
 * Other profiles keep their identity, so memoized rows can skip rendering.
 */
export function changeModelProfile(
  document: WorkspaceConfiguration,
  name: string,
  change: Partial<ModelProfile>,
): WorkspaceConfiguration {
  const entries = Object.entries(document.spec.models);
  return withModels(
    document,
    entries.map(([one, profile]) => [one, one === name ? { ...profile, ...change } : profile]),
  );
}

/** Keeps the profile's position, so that the row in which the user types doesn't move. */
export function renameModelProfile(
  document: WorkspaceConfiguration,
  name: string,
  newName: string,
): WorkspaceConfiguration {
  const entries = Object.entries(document.spec.models);
  const renamed = entries.map(([one, profile]): [string, ModelProfile] => [
    one === name ? newName : one,
    profile,
  ]);
  // `newName` must be free: `Object.fromEntries` keeps one entry for a repeated key, so a profile
  // would be lost.
  return withAgentsOf(withModels(document, renamed), name, newName);
}

export function removeModelProfile(
  document: WorkspaceConfiguration,
  name: string,
): WorkspaceConfiguration {
  // Nothing here protects the default profile; callers must not pass its name.
  const kept = Object.entries(document.spec.models).filter(([one]) => one !== name);
  return withAgentsOf(withModels(document, kept), name, DEFAULT_PROFILE);
}

function withModels(
  document: WorkspaceConfiguration,
  entries: [string, ModelProfile][],
): WorkspaceConfiguration {
  return { ...document, spec: { ...document.spec, models: Object.fromEntries(entries) } };
}

function withAgentsOf(
  document: WorkspaceConfiguration,
  name: string,
  newName: string,
): WorkspaceConfiguration {
  const agents = document.spec.agents.map((agent) =>
    agent.modelProfile === name ? { ...agent, modelProfile: newName } : agent,
  );
  return { ...document, spec: { ...document.spec, agents } };
}
