import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { removeDamagedCopies } from '#disk/damaged-copy.ts';
import { forgetPrepared } from './approvals/review/prepared-files.ts';
import type { Entry } from './conversation-entry.ts';
import { forgetAnswers } from './said/users-answers.ts';
import { WorkLog } from './work-log.ts';

/** What the agents of a session remember. */
interface SessionMemory {
  /** The session's conversation with the agent that the user talks to. */
  log: string;
  /** The folder with long results and pictures, which the conversations name. */
  results: string;
  /** The logs of the session's other tasks that can still be resumed. */
  workLogs: string[];
}

/** Removes a deleted task from what its session remembers. No task of it may be at work. */
export function forgetTask(task: string, { log: file, results, workLogs }: SessionMemory): void {
  if (existsSync(file)) {
    const log = new WorkLog(file);
    const lead = log.of('lead');
    const left = withoutTask(lead.entries, task);
    // Nobody knows what a summary tells. Without any memory, the next task hears from the page what
    // came before; but one that is to be resumed needs what it has done.
    const isUnclear = left.some((entry) => 'summary' in entry) && workLogs.length === 0;
    lead.entries = isUnclear ? [] : left;
    forgetAnswers(log, task);
    forgetPrepared(log, task);
    log.compact();
    log.close();
    removeDamagedCopies(file);
  }
  if (!existsSync(results)) return;
  const remembered = [file, ...workLogs]
    .filter(existsSync)
    .map((path) => readFileSync(path, 'utf8'));
  for (const name of readdirSync(results)) {
    const isNeeded = remembered.some((text) => text.includes(JSON.stringify(name).slice(1, -1)));
    if (!isNeeded) rmSync(join(results, name), { recursive: true, force: true });
  }
}

function withoutTask(entries: Entry[], task: string): Entry[] {
  const start = entries.findIndex((entry) => 'told' in entry && entry.task === task);
  if (start < 0) return entries;
  const next = entries.findIndex((entry, at) => at > start && 'told' in entry && entry.task);
  return [...entries.slice(0, start), ...(next < 0 ? [] : entries.slice(next))];
}
