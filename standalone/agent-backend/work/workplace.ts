import type { ChatRunRequest, McpServer, PoolBrowser } from '#api/backend.ts';
import type { SkillSummary } from '#api/skills.ts';
import type { RunChanges } from '../changes/run-changes.ts';
import type { TaskMemory } from '../memory/task-memory.ts';
import type { OutsideServices } from '../outside-services.ts';
import type { ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { ProgramsOfRun } from '../running-programs.ts';
import type { UserMessage } from '../runs/run-store.ts';
import type { EarlierChange } from '../versions/run-versions.ts';
import type { Allowed } from './approvals/permissions.ts';
import type { SubscriptionAccess } from './model/subscription-model.ts';
import type { InternetWords } from './said/outside-words.ts';
import type { Connectors } from './tools/connectors/connectors-of-account.ts';
import type { ReadDocument } from './tools/documents/document-workers.ts';

/** What the agents of a run need from the backend. */
export interface Workplace {
  folderOf(request: ChatRunRequest): Promise<string>;
  permissionOf(request: ChatRunRequest): Allowed;
  profileOf(request: ChatRunRequest): Promise<ProfileAtWork>;
  skillsOf(request: ChatRunRequest, agent: string): Promise<SkillSummary[]>;
  subscription: SubscriptionAccess;
  memoryOf(request: ChatRunRequest): TaskMemory;
  connectorsOf(request: ChatRunRequest): Connectors;
  programsOf(request: ChatRunRequest): ProgramsOfRun;
  /** The MCP servers that the user has added to the backend. */
  ownConnectors(request: ChatRunRequest): Promise<Record<string, McpServer>>;
  services: OutsideServices;
  readDocument: ReadDocument;
  /** The browsers that the user has connected, in addition to the run's own views. */
  poolBrowsers(request: ChatRunRequest): Promise<PoolBrowser[]>;
  /** Finds out what the run changes in this folder. */
  changesOf(request: ChatRunRequest, folder: string): RunChanges;
  /** Returns what the session's last run has done that changed files, if Git keeps versions of them. */
  lastChange(request: ChatRunRequest, folder: string): Promise<EarlierChange | null>;
  /** Returns the file that lets a run continue after an interruption. */
  logOf(runId: string): string;
  /** Returns the folder for pictures and long texts that tools return to the session's agents. */
  resultsOf(request: ChatRunRequest): string;
  /** Returns the file with what the session's agent and its user have said. */
  sessionLogOf(request: ChatRunRequest): string;
  /** What the session's agents have found and sent, so that later tasks know it, too. */
  internetOf(request: ChatRunRequest): InternetWords;
  /** When the message came in that began the run. It may have waited for other tasks. */
  cameIn(request: ChatRunRequest): Date;
  /** Whether the run was started by an automation, so that the user may not be there. */
  isAutomation(request: ChatRunRequest): boolean;
  /** Returns what the user has sent in the session, including this request. */
  messagesOf(request: ChatRunRequest): UserMessage[];
}
