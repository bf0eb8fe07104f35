import { createHash } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ChatStep } from '#api/run-stream.ts';
import type { Records } from '#disk/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';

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

  ownerOf(taskId: string): number | undefined {
    return this.owners.get(taskId);
  }

  async read(taskId: string): Promise<ChatStep[] | null> {
    if (this.ownerOf(taskId) === undefined) return null;
    return JSON.parse(await readFile(this.place(taskId), 'utf8'));
  }

  async keep(taskId: string, owner: number, steps: ChatStep[]): Promise<void> {
    await writeWholeFile(this.place(taskId), JSON.stringify(steps));
    // A task that was stopped in order to be deleted may end only after its deletion.
    if (this.removed.has(taskId)) await this.remove(taskId);
    else this.owners.put(taskId, owner);
  }

  async remove(taskId: string): Promise<void> {
    this.removed.add(taskId);
    this.owners.remove(taskId);
    await rm(this.place(taskId), { force: true });
  }

  /** Hashed, because ids come from outside and may not be valid file names. */
  private place(taskId: string): string {
    return join(this.folder, createHash('sha256').update(taskId).digest('hex'));
  }
}
