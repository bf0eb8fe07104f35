import { createHmac, randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { CloudRequests, StoredSnapshot } from '#api/cloud.ts';
import type { AssetReference } from '#api/run-stream.ts';
import type { Records } from '#disk/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { answerWithFile } from '../http/files.ts';
import { Refused, type Routes, requiredFile, requiredText } from '../http/routes.ts';
import { isSameSecret } from '../http/same-secret.ts';
import { say } from '../texts/index.ts';
import type { Account } from './accounts.ts';

const BUCKET = 'standalone';

interface StoredFile extends AssetReference {
  owner: number;
  /** The id of the session or task that it was stored for. */
  stored_for?: string;
  /** Names the file, so that a later upload replaces it. */
  client_request_id?: string;
}

type Snapshot = Omit<StoredSnapshot, 'image_url'> & {
  owner: number;
  api_task_id: string;
  file: number;
};

interface NewFile {
  name: string;
  type: string;
  bytes: Uint8Array;
  requestId?: string;
}

/** Stores the files and pictures that runs upload, under names of its own. */
export class CloudFiles {
  constructor(
    private readonly records: Records,
    private readonly folder: string,
    private readonly signingKey: string,
  ) {}

  private get table() {
    return this.records.table<StoredFile>('files');
  }

  get snapshots() {
    return this.records.table<Snapshot>('snapshots');
  }

  async store(owner: Account, storedFor: string, { name, type, bytes, requestId }: NewFile) {
    // The page uploads a session's files again after each of its tasks.
    const former = requestId
      ? this.table
          .all()
          .find((one) => one.owner === owner.id && one.client_request_id === requestId)
      : undefined;
    const id = former?.chat_file_id ?? this.records.nextId('files');
    const file: AssetReference = {
      chat_file_id: id,
      key: former?.key ?? randomUUID(),
      bucket: BUCKET,
      filename: name,
      size: bytes.length,
      content_type: type || 'application/octet-stream',
    };
    // First, so that the file can be deleted even if the program ends while it is being stored.
    this.table.put(id, {
      ...file,
      owner: owner.id,
      stored_for: storedFor,
      client_request_id: requestId,
    });
    const path = join(this.folder, file.key);
    await writeWholeFile(path, bytes);
    // Its session may have been deleted in the meantime.
    if (!this.table.get(id)) await rm(path, { force: true });
    return file;
  }

  /** Deletes what was stored for a session or task. */
  async removeOf(owner: number, id: string): Promise<void> {
    this.snapshots.removeWhere((one) => one.owner === owner && one.api_task_id === id);
    for (const file of this.table.all()) {
      if (file.owner !== owner || file.stored_for !== id) continue;
      // First, so that the request can be repeated if the program ends in between.
      await rm(join(this.folder, file.key), { force: true });
      this.table.remove(file.chat_file_id);
    }
  }

  /**
   * Returns an address that works without a token, because images and players in the page can't
   * send one.
   */
  address(request: Request, id: number): string {
    return new URL(`/files/${id}/${this.sign(id)}`, request.url).href;
  }

  addressFor(request: Request, owner: Account, id: string): string {
    const file = this.table.get(id);
    if (file?.owner !== owner.id) throw new Refused(404, say('File not found'));
    return this.address(request, file.chat_file_id);
  }

  async answer(request: Request, id: string, signature: string): Promise<Response> {
    const file = this.table.get(id);
    if (!file || !isSameSecret(signature, this.sign(file.chat_file_id))) {
      throw new Refused(404, say('File not found'));
    }
    const { filename: name, content_type: type } = file;
    return answerWithFile(request, join(this.folder, file.key), { name, type });
  }

  private sign(id: number): string {
    return createHmac('sha256', this.signingKey).update(`file ${id}`).digest('base64url');
  }
}

export function fileRoutes(records: Records, files: CloudFiles): Routes<CloudRequests, Account> {
  return {
    'POST /api/v1/chat/files/upload': async ({ caller, body }) => {
      const file = requiredFile(body);
      const { name, type } = file;
      const bytes = new Uint8Array(await file.arrayBuffer());
      const requestId = String(body.get('client_request_id') ?? '');
      return files.store(caller, String(body.get('task_id') ?? ''), {
        name,
        type,
        bytes,
        requestId,
      });
    },
    'GET /api/v1/chat/files/{fileId}/download': ({ caller, parameters, request }) => ({
      download_url: files.addressFor(request, caller, parameters.fileId),
    }),
    // Nobody here would read them. Only the status 200 counts as success.
    'POST /api/chat/logs': () => Response.json({}),
    'GET /api/v1/chat/snapshots': ({ caller, query, request }) =>
      files.snapshots
        .all()
        .filter((one) => one.owner === caller.id && one.api_task_id === query.api_task_id)
        .map(({ id, zarno_task_id, browser_url, file }) => ({
          id,
          zarno_task_id,
          browser_url,
          image_url: files.address(request, file),
        })),
    'POST /api/v1/chat/snapshots': async ({ caller, body, request }) => {
      const [, type = 'image/jpeg', image] =
        /^(?:data:([^;,]+);base64,)?(.+)$/s.exec(requiredText(body, 'image_base64')) ?? [];
      const bytes = new Uint8Array(Buffer.from(image ?? '', 'base64'));
      const { zarno_task_id, browser_url, api_task_id } = body;
      const picture = { name: 'snapshot', type, bytes };
      const { chat_file_id: file } = await files.store(caller, api_task_id, picture);
      const id = records.nextId('snapshots');
      files.snapshots.put(id, {
        id,
        zarno_task_id,
        browser_url,
        api_task_id,
        owner: caller.id,
        file,
      });
      return { id, zarno_task_id, browser_url, image_url: files.address(request, file) };
    },
  };
}
