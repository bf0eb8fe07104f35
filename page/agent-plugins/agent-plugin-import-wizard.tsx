/*
 * Leads the user from choosing an agent plugin, through its review, to a converted draft. All
 * progress lives in the store of one `PluginImport` object, which the parts share: they read its
 * state and call its methods, and hold no copies of their own. The cards for review and conversion
 * appear once the store has a review, and a finished conversion replaces the whole form. The
 * button there selects the Space, informs the caller and goes to the start page.
 */
import { CircleCheck, LoaderCircle } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { useStore } from 'zustand';
import type { AgentPluginConversion } from '#api/agent-plugins.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { listActiveSpaces } from '#page/foundation/spaces/listed-spaces.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { Confirmation } from '#page/kit/components/confirmation.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { showSpace } from '#page/run-engine/projects/index.ts';
import { createPluginImport, type PluginImport, type PluginTargetMode } from './plugin-import.ts';
import { PluginReview } from './plugin-review.tsx';

export interface AgentPluginImportWizardProps {
  /**
   * Both this and `targetMode` reach the import only when the wizard mounts.
   */
  initialTargetSpaceId?: string | null;
  targetMode?: PluginTargetMode;
  /** The user goes to the converted draft. */
  onConfigurationOpen: () => void;
}

/** Turns an agent plugin into the draft of a Space's profile, once the user has looked at it. */
export default function AgentPluginImportWizard({
  initialTargetSpaceId,
  targetMode = 'existing',
  onConfigurationOpen,
}: AgentPluginImportWizardProps) {
  const { t } = useTranslation();
  const { desktopApi } = useHost();
  // The initializer runs once per mount, so the import keeps its state across renders. Later
  // changes of the props don't reach it; to start over with another target, the caller has to
  // mount the wizard anew.
  const [plugin] = useState(() =>
    createPluginImport({ mode: targetMode, initialTargetSpaceId, desktopApi }),
  );
  // `busy` is null while nothing runs, and otherwise names the running step. Any step makes the
  // buttons of both cards busy, but the spinner shows only in the one whose step it is, such as
  // 'inspect' for choosing.
  const { source, review, conversion, busy, error } = useStore(plugin.store);
  if (conversion) return <Converted conversion={conversion} onOpen={onConfigurationOpen} />;
  // An error stands above the cards and doesn't hide them, so the user can try again with the
  // review still in view.
  return (
    <div className="flex flex-col gap-ds-12">
      {error && (
        <p
          role="alert"
          className="wrap-anywhere rounded-card bg-ds-bg-error-subtle-default p-ds-12 text-ds-error-text text-ds-text-base"
        >
          {error}
        </p>
      )}
      <ReviewCard
        title={t('layout.agent-plugin-import-select-title')}
        description={t('layout.agent-plugin-import-select-description')}
      >
        <div className="flex flex-wrap items-center gap-ds-8">
          <Button
            variant={review ? 'secondary' : 'primary'}
            size="sm"
            isBusy={busy !== null}
            onClick={() => void plugin.choose()}
          >
            {busy === 'inspect' && <LoaderCircle aria-hidden className="animate-spin" />}
            {t('layout.agent-plugin-import-select-action')}
          </Button>
          {source && (
            <span className="wrap-anywhere text-ds-text-meta">
              {source.name} · {source.kind}
            </span>
          )}
        </div>
      </ReviewCard>
      {review && (
        <>
          <PluginReview review={review} />
          <ConvertCard plugin={plugin} mode={targetMode} />
        </>
      )}
    </div>
  );
}

/** Also shows the button below, which the question has pushed out of view. */
function scrollToMiddle(question: HTMLElement | null): void {
  // React calls this with the element when the question appears, and with null when it goes. It
  // must stay outside the component: a function created in each render would be a new ref each
  // time, and the page would jump back at every change of the store.
  question?.scrollIntoView({ block: 'center' });
}

/**
 * Asks for the target, the confirmation and, if need be, the permission to replace a profile. The
 * mode decides how the target is given: as the name of a new Space, or as a choice among existing
 * ones.
 */
function ConvertCard({ plugin, mode }: { plugin: PluginImport; mode: PluginTargetMode }) {
  const { t } = useTranslation();
  // `replaced` is set when the target already has a saved profile; its name and version fill the
  // question. In the mode that creates a Space, a `targetSpaceId` means that the Space exists, so
  // its name can no longer be edited.
  const { review, busy, isReviewed, replaced, isReplacementAllowed, targetSpaceId, newSpaceName } =
    useStore(plugin.store);
  const email = useAuthStore((state) => state.email);
  // Without a review this is undefined, which disables the button just as false does. `hasTarget`
  // is a plain method, not a subscription: its answer is fresh here because each change of the
  // store renders this card again.
  const canConvert = review?.convertible && isReviewed && plugin.hasTarget() && email !== null;
  return (
    <ReviewCard
      title={t('layout.agent-plugin-import-convert-title')}
      description={t('layout.agent-plugin-import-convert-description')}
    >
      {mode === 'create-space' ? (
        <Input
          title={t('layout.agent-plugin-import-new-space-name')}
          value={newSpaceName}
          disabled={busy !== null || targetSpaceId !== null}
          onChange={({ target }) => plugin.setNewSpaceName(target.value)}
        />
      ) : (
        <TargetChoice plugin={plugin} targetSpaceId={targetSpaceId} isBusy={busy !== null} />
      )}
      <Confirmation
        control="checkbox"
        label={t('layout.agent-plugin-import-confirm-review')}
        text={t('layout.agent-plugin-import-review-confirmation')}
        isGiven={isReviewed}
        onChange={plugin.setReviewed}
      />
      {replaced && (
        <div
          ref={scrollToMiddle}
          role="alert"
          className="flex flex-col gap-ds-8 rounded-field bg-ds-bg-warning-subtle-default p-ds-12 text-ds-warning-text"
        >
          <p className="font-semibold">{t('layout.agent-plugin-import-replace-title')}</p>
          <p>{t('layout.agent-plugin-import-replace-description', replaced)}</p>
          <Confirmation
            control="checkbox"
            label={t('layout.agent-plugin-import-confirm-replacement')}
            text={t('layout.agent-plugin-import-replacement-confirmation')}
            isGiven={isReplacementAllowed}
            onChange={plugin.allowReplacement}
          />
        </div>
      )}
      <p className="text-ds-text-meta">{t('layout.agent-plugin-import-secret-handling')}</p>
      <Button
        size="sm"
        className="self-start"
        disabled={!canConvert}
        isBusy={busy !== null}
        onClick={() => void plugin.convert()}
      >
        {busy === 'convert' && <LoaderCircle aria-hidden className="animate-spin" />}
        {t('layout.agent-plugin-import-convert-action')}
      </Button>
    </ReviewCard>
  );
}

interface TargetChoiceProps {
  plugin: PluginImport;
  /**
   * Null until a Space is chosen.
   */
  targetSpaceId: string | null;
  isBusy: boolean;
}

/**
 * Stands for null in the list, whose options are identified by texts. It is turned back into null
 * before it reaches the store, so no Space may have this id.
 */
const NO_SPACE = 'none';

function TargetChoice({ plugin, targetSpaceId, isBusy }: TargetChoiceProps) {
  const { t } = useTranslation();
  // Each selector returns a field as it is stored. The list is put together outside of them, since
  // a selector that builds a new array would seem changed at every read.
  const spaces = useSpaceStore((state) => state.spaces);
  const projectsBySpaceId = useSpaceStore((state) => state.projectsBySpaceId);
  const targets = listActiveSpaces({ spaces, projectsBySpaceId });
  return (
    <>
      <ChoiceField
        size="sm"
        title={t('layout.agent-plugin-import-target-workspace')}
        disabled={isBusy}
        wrapperClassName="w-full"
        value={targetSpaceId ?? NO_SPACE}
        options={[
          { id: NO_SPACE, label: t('layout.agent-plugin-import-select-workspace') },
          ...targets.map(({ id, name }) => ({ id, label: spaceDisplayName(name, t) })),
        ]}
        onChange={(id) => plugin.setTarget(id === NO_SPACE ? null : id)}
      />
      {targets.length === 0 && (
        <p className="text-ds-warning-text">
          {t('layout.agent-plugin-import-create-workspace-first')}
        </p>
      )}
    </>
  );
}

/**
 * The draft that was made, as the server reported it.
 */
interface ConvertedProps {
  conversion: AgentPluginConversion;
  onOpen: () => void;
}

function Converted({ conversion, onOpen }: ConvertedProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  function open(): void {
    // The Space comes from the finished conversion, not from the current choice in the form. It is
    // shown before the route changes, and nothing waits for the navigation.
    showSpace(conversion.target_space_id);
    onOpen();
    void navigate('/');
  }
  const { slug, version } = conversion;
  return (
    <div
      role="status"
      className="flex flex-col items-center gap-ds-12 p-ds-16 text-center text-ds-ink-muted-default text-ds-text-base"
    >
      <CircleCheck aria-hidden className="size-icon-xl text-ds-success-text" />
      <p className="font-semibold text-ds-ink-default-default">
        {t('layout.agent-plugin-import-converted-title')}
      </p>
      <p>{t('layout.agent-plugin-import-converted-description', { slug, version })}</p>
      <Button size="sm" onClick={open}>
        {t('layout.agent-plugin-import-review-draft')}
      </Button>
    </div>
  );
}
