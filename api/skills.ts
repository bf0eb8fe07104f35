/*
 * Types alone, with nothing left at run time: each key joins a method and a path, and its entry
 * gives the query, body and answer that belong to it. A skill's files are addressed by folder, its
 * settings by name, and a summary carries both, so it leads from one to the other.
 */
import type { Bytes, Success } from './requests.ts';

/** The local backend's requests for the user's skills. */
export interface SkillRequests {
  'GET /skills': { answer: { success: boolean; skills: SkillSummary[] } };
  'GET /skills/{folder}': { answer: { success: boolean; content: string } };
  'POST /skills/{folder}': { body: { content: string }; answer: Success };
  'DELETE /skills/{folder}': { answer: Success };
  'GET /skills/{folder}/files': { answer: { success: boolean; files: SkillFile[] } };
  'GET /skills/{folder}/file': { query: { path: string }; answer: Bytes };
  'POST /skills/import': { body: FormData; answer: SkillImport };
  'GET /skills/config': { query: SkillUser; answer: { success: boolean; config: SkillConfig } };
  'POST /skills/config/init': {
    /**
     * Where a request names the user, POST and PUT do so in the body, GET and DELETE in the query.
     */
    body: SkillUser;
    answer: { success: boolean; config: SkillConfig };
  };
  'PUT /skills/config/{name}': { body: SkillUser & SkillSettings; answer: Success };
  'DELETE /skills/config/{name}': { query: SkillUser; answer: Success };
}

export interface SkillSummary {
  name: string;
  description: string;
  path: string;
  skillDirName: string;
  isExample: boolean;
}

export interface SkillFile {
  path: string;
  size: number;
  mimeType: string;
}

export interface SkillImport extends Success {
  conflicts?: { folderName: string; skillName: string }[];
}

export interface SkillUser {
  user_id: string;
  legacy_user_id?: string;
}

/**
 * The PUT body takes this type whole, so saving one changed setting means sending all four.
 */
export interface SkillSettings {
  enabled: boolean;
  scope: { isGlobal: boolean; selectedAgents: string[] };
  addedAt: number;
  isExample: boolean;
}

export interface SkillConfig {
  skills: Record<string, SkillSettings>;
}
