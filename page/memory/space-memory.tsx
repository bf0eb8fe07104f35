/*
 * Decides from the page's address whether the memory centre is fixed to a Space or to one of its
 * sessions. A session needs both `memoryScope=project` and its `projectId`.
 */
import { useTranslation } from 'react-i18next';
import { useSearchParams } from 'react-router';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { toScope } from './memory-api.ts';
import MemoryCenter from './memory-center.tsx';

/** The notes of a Space, or of the session in it that the page's address names. */
export default function SpaceMemory({ spaceId }: { spaceId: string }) {
  const { t } = useTranslation();
  const [query] = useSearchParams();
  const asked = query.get('memoryScope') === 'project' ? query.get('projectId') : null;
  const session = useSpaceStore((store) => store.getProjectMeta(asked));
  // Also true when no session was found, so unknown ids and sessions of another Space end up at
  // this Space's notes.
  if (session?.spaceId !== spaceId) return <MemoryCenter fixedScope={toScope('space', spaceId)} />;
  return (
    <MemoryCenter
      fixedScope={toScope('project', session.id)}
      fixedScopeLabel={session.name.trim() || t('layout.memory-overview-untitled-project')}
    />
  );
}
