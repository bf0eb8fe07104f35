import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { Run } from '../../../../runs/run.ts';
import { Permissions } from '../../../approvals/permissions.ts';
import { OutsideWords } from '../../../said/outside-words.ts';
import { UserWords } from '../../../said/user-words.ts';
import { WorkLog } from '../../../work-log.ts';
import { MadeFiles } from '../../agents-own-files.ts';
import type { Browsers } from '../../browsers/browsers.ts';
import { SessionPages } from '../../browsers/left-tabs.ts';
import { LongTexts } from '../../long-results.ts';
import { pageTools } from '../page-tools.ts';

interface Surroundings {
  browsers: Browsers;
  /** For the session's logs and long texts. */
  folder: string;
  run?: { pauses: number };
  /** The session's. Without it, the agent begins a new session. */
  log?: WorkLog;
  savedFiles?: MadeFiles;
}

/** Returns a function that calls the tools for web pages as an agent does that may do anything. */
export function openPageAgent({
  browsers,
  folder,
  run = { pauses: 0 },
  log = new WorkLog(join(folder, randomUUID())),
  savedFiles = new MadeFiles(),
}: Surroundings) {
  const tools = pageTools({
    run,
    isWatched: false,
    session: new SessionPages(log),
    browsers,
    permissions: new Permissions({} as Run, { profile: 'full_access' }),
    asker: { agent: 'agent' },
    outsideWords: new OutsideWords(new UserWords([])),
    longTexts: new LongTexts(folder, []),
    savedFiles,
  });
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  return async (name: string, input: object = {}, isFollowed = false): Promise<string> => {
    tools[name]?.label?.(input);
    const result = await tools[name]?.use(input, { ...how, isFollowed });
    return typeof result === 'object' ? result.text : String(result);
  };
}

/** Returns the refs of all elements whose names begin with this. */
export function refsOf(text: string, name: string): (string | undefined)[] {
  return [...text.matchAll(new RegExp(`\\[(\\w+)\\] \\w+ "${name}`, 'g'))].map(([, ref]) => ref);
}
