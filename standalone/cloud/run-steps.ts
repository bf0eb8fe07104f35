import { createHash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ChatStep } from '#api/run-stream.ts';
import type { Records } from '#disk/records.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';

/**
 * Stores the steps of runs for playback. They are most of what the cloud keeps and are hardly ever
 * read, so each run has its own file and takes up no memory.
 */
export class RunSteps {
  private readonly owners;
  private readonly removed = new Set<string>();

  constructor(
    records: Records,
    private readonly folder: string,
  ) {
    this.owners = records.table<number>('steps');
  }

  /** Returns null if there are none, or a power cut has damaged them. */
  async read(owner: number, taskId: string): Promise<ChatStep[] | null> {
    const name = this.nameOf(owner, taskId);
    if (this.owners.get(name) !== owner) return null;
    const text = await readTextIfAny(this.place(name));
    try {
      return text === null ? null : JSON.parse(text);
    } catch {
      return null;
    }
  }

  async keep(owner: number, taskId: string, steps: ChatStep[]): Promise<void> {
    const name = this.nameOf(owner, taskId);
    await writeWholeFile(this.place(name), JSON.stringify(steps));
    // A task that was stopped in order to be deleted may end only after its deletion.
    if (this.removed.has(ownName(owner, taskId))) await this.forget(name);
    else this.owners.put(name, owner);
  }

  async remove(owner: number, taskId: string): Promise<void> {
    this.removed.add(ownName(owner, taskId));
    await this.forget(this.nameOf(owner, taskId));
  }

  private async forget(name: string): Promise<void> {
    this.owners.remove(name);
    await rm(this.place(name), { force: true });
  }

  /** Earlier versions named the steps by their task alone. */
  private nameOf(owner: number, taskId: string): string {
    return this.owners.get(taskId) === owner ? taskId : ownName(owner, taskId);
  }

  /** Hashed, because ids come from outside and may not be valid file names. */
  private place(name: string): string {
    return join(this.folder, createHash('sha256').update(name).digest('hex'));
  }
}

/** Whoever has the link to a shared task knows its id, and could record a task with the same one. */
function ownName(owner: number, taskId: string): string {
  return `${owner}/${taskId}`;
}
