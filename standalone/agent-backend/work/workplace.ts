import type { ChatRunRequest, McpServer, PoolBrowser } from '#api/backend.ts';
import type { SkillSummary } from '#api/skills.ts';
import type { TaskMemory } from '../memory/task-memory.ts';
import type { OutsideServices } from '../outside-services.ts';
import type { ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { Run } from '../runs/run.ts';
import type { EarlierRun } from '../runs/run-store.ts';
import type { SubscriptionAccess } from './model/subscription-model.ts';
import type { Allowed } from './permissions.ts';
import type { Connectors } from './tools/connectors.ts';

/** What the backend knows and the agents of a run need. */
export interface Workplace {
  folderOf(request: ChatRunRequest): Promise<string>;
  permissionOf(request: ChatRunRequest): Allowed;
  profileOf(request: ChatRunRequest): Promise<ProfileAtWork>;
  skillsOf(request: ChatRunRequest, agent: string): Promise<SkillSummary[]>;
  skillFolder: string;
  subscription: SubscriptionAccess;
  memoryOf(request: ChatRunRequest): TaskMemory;
  connectors: Connectors;
  /** Those that the user added to the backend itself. */
  ownConnectors(): Promise<Record<string, McpServer>>;
  services: OutsideServices;
  /** Those that the user connected, beside the views of a run. */
  poolBrowsers(): Promise<PoolBrowser[]>;
  /** The file in which a run keeps what it needs to go on after it was cut off. */
  logOf(runId: string): string;
  /** What was said in the session before, the newest last. */
  earlier(run: Run): EarlierRun[];
}
