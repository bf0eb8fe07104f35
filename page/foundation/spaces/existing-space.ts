import { isNotFound } from '../requests/service-response.ts';
import type { Space } from './space-records.ts';
import { proxyCreateSpace } from './spaces-api.ts';

/**
 * Makes a request to the cloud that needs the Space. When another computer has deleted it while the user
 * works in it here, it is created again, with its old id.
 */
export async function inExistingSpace<Answer>(
  space: Space | null,
  request: () => Promise<Answer>,
): Promise<Answer> {
  try {
    return await request();
  } catch (error) {
    if (!space || !isNotFound(error)) throw error;
    await restoreSpace(space);
    return request();
  }
}

async function restoreSpace(space: Space): Promise<void> {
  const { id, name, description, sourceType, rootPath, rootFingerprint } = space;
  // The folder of a blank Space concerns this computer only.
  const {
    localWorkspaceRoot: _root,
    localWorkspaceSource: _source,
    ...metadata
  } = {
    ...space.metadata,
  };
  await proxyCreateSpace({
    id,
    name,
    description,
    metadata,
    source_type: sourceType,
    ...(sourceType === 'folder' && { root_path: rootPath, root_fingerprint: rootFingerprint }),
  });
}
