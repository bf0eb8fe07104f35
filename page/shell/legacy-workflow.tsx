/*
 * Reads a former page from the query and opens the new-Space dialog on it, with the bundle and
 * target Space found in the query and the location state. Closing changes the query, which in turn
 * removes the dialog.
 */
import { useLocation, useSearchParams } from 'react-router';
import { NewSpaceDialog, useNewSpaceCreation } from '#page/home/index.ts';
import {
  findBundleInstall,
  findTargetSpaceId,
  LEGACY_WORKFLOW_PARAM,
  readLegacyWorkflow,
} from './old-addresses.ts';

/** Opens former pages as dialogs on the home page. */
export default function LegacyWorkflowLauncher() {
  const [query, setQuery] = useSearchParams();
  const { state } = useLocation();
  const { createBlankSpace, createSpaceFromFolder } = useNewSpaceCreation(
    'legacy_route_compatibility',
  );

  // Removes just the workflow parameter from a copy, and passes the state on because setting the
  // query would otherwise drop it.
  function close(): void {
    const others = new URLSearchParams(query);
    others.delete(LEGACY_WORKFLOW_PARAM);
    setQuery(others, { replace: true, state });
  }

  const workflow = readLegacyWorkflow(query);
  if (!workflow) return null;
  return (
    <NewSpaceDialog
      open
      onOpenChange={(isOpen) => isOpen || close()}
      onStartFromScratch={createBlankSpace}
      onUseLocalFolder={createSpaceFromFolder}
      initialPage={workflow}
      {...findBundleInstall(query, state)}
      agentPluginTargetMode="existing"
      initialAgentPluginTargetSpaceId={findTargetSpaceId(query, state)}
    />
  );
}
