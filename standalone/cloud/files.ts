import { createHmac, randomUUID } from 'node:crypto';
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

  async store(owner: Account, filename: string, type: string, bytes: Uint8Array) {
    const key = randomUUID();
    await writeWholeFile(join(this.folder, key), bytes);
    const id = this.records.nextId('files');
    const file: AssetReference = {
      chat_file_id: id,
      key,
      bucket: BUCKET,
      filename,
      size: bytes.length,
      content_type: type || 'application/octet-stream',
    };
    this.table.put(id, { ...file, owner: owner.id });
    return file;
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
  const snapshots = records.table<Omit<StoredSnapshot, 'image_url'> & SnapshotPlace>('snapshots');

  async function upload(caller: Account, form: FormData): Promise<AssetReference> {
    const file = requiredFile(form);
    return files.store(caller, file.name, file.type, new Uint8Array(await file.arrayBuffer()));
  }

  return {
    'POST /api/v1/chat/files/upload': ({ caller, body }) => upload(caller, body),
    'GET /api/v1/chat/files/{fileId}/download': ({ caller, parameters, request }) => ({
      download_url: files.addressFor(request, caller, parameters.fileId),
    }),
    'POST /api/chat/logs': async ({ caller, body }) => {
      await upload(caller, body);
      return {};
    },
    'GET /api/v1/chat/snapshots': ({ caller, query, request }) =>
      snapshots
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
      const { chat_file_id: file } = await files.store(caller, 'snapshot', type, bytes);
      const id = records.nextId('snapshots');
      const { zarno_task_id, browser_url, api_task_id } = body;
      snapshots.put(id, { id, zarno_task_id, browser_url, api_task_id, owner: caller.id, file });
      return { id, zarno_task_id, browser_url, image_url: files.address(request, file) };
    },
  };
}

interface SnapshotPlace {
  owner: number;
  api_task_id: string;
  file: number;
}
