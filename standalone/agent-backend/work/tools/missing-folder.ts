import { existsSync } from 'node:fs';
import { say } from '../../../texts/index.ts';
import { changeTools, type Tool } from './tool.ts';

/**
 * Wraps tools that work in this folder, so that they fail when it isn't there. Otherwise they would make
 * it again if the user renames it during a task, and show them a folder without their files.
 */
export function inFolder(folder: string, tools: Record<string, Tool>): Record<string, Tool> {
  return changeTools(tools, (tool) => ({
    async approval(input) {
      requireFolder(folder);
      return (await tool.approval?.(input)) ?? null;
    },
    async use(input, how) {
      requireFolder(folder);
      return tool.use(input, how);
    },
  }));
}

export function requireFolder(folder: string): void {
  if (!existsSync(folder)) throw new Error(describeMissing(folder));
}

export function describeMissing(folder: string): string {
  return `${say('This folder cannot be reached.')} ${folder}`;
}
