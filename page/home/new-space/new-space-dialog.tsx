/*
 * Leads through the steps of adding a Space within one dialog, where `page` decides what is shown.
 * PAGES gives each step its texts and the step before it; the choices move forward through setPage
 * and the back button follows `before`. The parent owns `open`, so a finished creation and both
 * import forms end by asking it to close through onOpenChange.
 */
import { LoaderCircle } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { loadAgentPluginImport } from '#page/agent-plugins/index.ts';
import { loadBundleInstall } from '#page/bundles/index.ts';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { NewSpaceChoices, type NewSpacePage, type SpaceActions } from './new-space-choices.tsx';

/**
 * Both wrappers are made once, outside the component: made during rendering, they would be new
 * component types each time, and React would discard the form with its state. Loading can be used
 * above its declaration because function declarations are hoisted.
 */
const AgentPluginImport = shownWhenLoaded(
  loadAgentPluginImport,
  <Loading label="layout.agent-plugin-form-loading" />,
);
const BundleInstall = shownWhenLoaded(
  loadBundleInstall,
  <Loading label="layout.workspace-bundle-form-loading" />,
);

interface NewSpaceDialogProps extends SpaceActions {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** The step that it starts with whenever it opens. */
  initialPage?: 'options' | 'workspace-bundle' | 'agent-plugin';
  initialWorkspaceBundleHandle?: string;
  initialWorkspaceBundleProposalId?: string;
  /** Whether a plugin gets a Space of its own. */
  agentPluginTargetMode?: 'create-space' | 'existing';
  initialAgentPluginTargetSpaceId?: string | null;
}

/**
 * The `before` links form the way back: either import form leads to 'bundle-options', that leads
 * to 'options', and null ends it there.
 */
const PAGES = {
  options: {
    title: 'layout.create-new-space',
    description: 'layout.create-new-space-description',
    before: null,
  },
  'bundle-options': {
    title: 'layout.workspace-import-bundle',
    description: 'layout.workspace-import-bundle-description',
    before: 'options',
  },
  'workspace-bundle': {
    title: 'layout.workspace-import-workspace-bundle',
    description: 'layout.workspace-import-workspace-bundle-description',
    before: 'bundle-options',
  },
  'agent-plugin': {
    title: 'layout.agent-plugin-import-as-bundle',
    description: 'layout.agent-plugin-import-as-bundle-description',
    before: 'bundle-options',
  },
} as const;

/**
 * What the named props leave over is the pair of SpaceActions, which goes to the choices as it is.
 * A prop added to the dialog has to be named here, or it ends up in `actions`.
 */
export function NewSpaceDialog({
  open,
  onOpenChange,
  initialPage = 'options',
  initialWorkspaceBundleHandle,
  initialWorkspaceBundleProposalId,
  agentPluginTargetMode = 'create-space',
  initialAgentPluginTargetSpaceId,
  ...actions
}: NewSpaceDialogProps) {
  const { t } = useTranslation();
  // useState reads initialPage at the first render alone, so a dialog that stays mounted needs the
  // reset below to start at the right step again.
  const [page, setPage] = useState<NewSpacePage>(initialPage);
  const [wasOpen, setWasOpen] = useState(open);
  // Setting state while rendering makes React render again before anything is shown, so the step
  // from last time doesn't flash up. The reset happens just on opening: closing leaves the page
  // alone, and so does a change of initialPage while the dialog is open.
  if (open !== wasOpen) {
    setWasOpen(open);
    if (open) setPage(initialPage);
  }
  const { title, description, before } = PAGES[page];
  const close = () => onOpenChange(false);

  // The step that the dialog started with has no back button even if PAGES names one before it:
  // opened at 'agent-plugin', it doesn't lead to 'bundle-options'. The choices are keyed by page,
  // so changing between their two pages mounts them anew, which focuses the first button and
  // aborts a creation still running.
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        size={page === 'options' || page === 'bundle-options' ? 'sm' : 'md'}
        overlayVariant="dimmed"
      >
        <DialogHeader
          title={t(title)}
          subtitle={t(description)}
          showBackButton={page !== initialPage && before !== null}
          onBackClick={() => before && setPage(before)}
        />
        <DialogContentSection>
          {page === 'workspace-bundle' && (
            <BundleInstall
              initialHandle={initialWorkspaceBundleHandle}
              initialProposalId={initialWorkspaceBundleProposalId}
              onLeave={close}
            />
          )}
          {page === 'agent-plugin' && (
            <AgentPluginImport
              targetMode={agentPluginTargetMode}
              initialTargetSpaceId={initialAgentPluginTargetSpaceId}
              onConfigurationOpen={close}
            />
          )}
          {(page === 'options' || page === 'bundle-options') && (
            <NewSpaceChoices
              key={page}
              page={page}
              actions={actions}
              onPage={setPage}
              onDone={close}
            />
          )}
        </DialogContentSection>
      </DialogContent>
    </Dialog>
  );
}

interface LoadingProps {
  label: 'layout.agent-plugin-form-loading' | 'layout.workspace-bundle-form-loading';
}

function Loading({ label }: LoadingProps) {
  const { t } = useTranslation();
  return (
    <div role="status" className="flex justify-center p-8">
      <LoaderCircle aria-hidden className="size-icon-xl animate-spin text-ds-ink-muted-default" />
      <span className="sr-only">{t(label)}</span>
    </div>
  );
}
