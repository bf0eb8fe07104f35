import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import { type ReadFolders, readFolders } from '../read-folders.ts';
import { type PackedContents, unpackContents } from './packed-contents.ts';

/** More would mostly wait for each other. */
const WORKERS = Math.min(4, availableParallelism());
/** Until then, there is probably another command, and they needn't start again. */
const IDLE_MS = 60_000;
/** Otherwise, each of them would soon take twice as much memory. */
const YOUNG_GENERATION_MEGABYTES = 8;

interface FolderWorker {
  worker: Worker;
  /** They get its answers in this order, or null once it has failed. */
  waiting: ((answer: PackedContents | null) => void)[];
}

/** Reads folders in workers that run the bundle of `folder-worker.ts`, or here if they fail. */
export function createFolderReader(script: URL): ReadFolders {
  const workers = new Set<FolderWorker>();
  let hasFailed = false;
  let ending: NodeJS.Timeout | undefined;

  function start(): void {
    const resourceLimits = { maxYoungGenerationSizeMb: YOUNG_GENERATION_MEGABYTES };
    const worker = new Worker(script, { resourceLimits });
    const started: FolderWorker = { worker, waiting: [] };
    workers.add(started);
    worker.unref();
    worker.on('message', (answer) => started.waiting.shift()?.(answer));
    worker.on('error', (error) => {
      if (!hasFailed) console.error('Large folders are read more slowly from now on:', error);
      hasFailed = true;
    });
    worker.on('exit', () => {
      workers.delete(started);
      for (const answer of started.waiting) answer(null);
    });
  }

  function end(): void {
    for (const { worker } of workers) void worker.terminate();
  }

  return async (places) => {
    if (hasFailed) return readFolders(places);
    clearTimeout(ending);
    ending = setTimeout(end, IDLE_MS).unref();
    while (workers.size < WORKERS) start();
    const [next] = [...workers].sort((one, other) => one.waiting.length - other.waiting.length);
    const answer = await new Promise<PackedContents | null>((resolve) => {
      next?.waiting.push(resolve);
      next?.worker.postMessage(places);
    });
    return answer ? unpackContents(answer) : readFolders(places);
  };
}
