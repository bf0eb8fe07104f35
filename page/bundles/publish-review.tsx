/*
 * Lays out what the author reads and decides before publishing, from the requirements through
 * files and sharing to the final confirmation. PublishReview reads the store of the publish object
 * and derives one lock, isFixed, which it hands to the parts that take input. Choices aren't kept
 * here: they go to the publish object and come back through its store. A change of visibility or
 * files withdraws the confirmation there, so the switch at the end may turn itself off.
 */
import { ShieldCheck } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { BundleReview } from '#api/workspace-bundles.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { Confirmation } from '#page/kit/components/confirmation.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { AssetChoice } from './asset-choice.tsx';
import type { BundlePublish } from './publish.ts';
import { hasSuggestions } from './publish-state.ts';

interface PublishReviewProps {
  publish: BundlePublish;
  review: BundleReview;
  onApplyRequirements: () => void;
}

/** What the author should know and decide before the version is published. */
export function PublishReview({ publish, review, onApplyRequirements }: PublishReviewProps) {
  const { t } = useTranslation();
  const { isBusy, isLoading, publishedHandle, alreadyPublished, isReviewConfirmed } = useStore(
    publish.store,
  );
  // Locks the inputs during a request and for good once a handle exists, because the review stays
  // on screen after publishing. Loading isn't part of it: that locks just the confirmation switch,
  // so that nobody confirms a review that is about to be replaced.
  const isFixed = isBusy || publishedHandle !== null;
  // Open suggestions block publishing through isReadyToPublish, so the button in that notice is
  // more than advice. The warnings of the review don't block; they are there to be read. Their
  // keys combine code and message, so that two warnings with the same code but different messages
  // stay apart.
  return (
    <>
      {alreadyPublished && !publishedHandle && (
        <Notice tone="warning" title={t('layout.workspace-bundle-save-already-published-title')}>
          <p>{t('layout.workspace-bundle-save-already-published-description')}</p>
        </Notice>
      )}
      <ReviewCard
        title={
          <span className="flex items-center gap-ds-8">
            <ShieldCheck aria-hidden className="size-icon-md text-ds-success-text" />
            {t('layout.workspace-bundle-save-values-stay-title')}
          </span>
        }
        description={t('layout.workspace-bundle-save-local-values-excluded', {
          count: review.local_values_excluded,
        })}
      />
      <Requirements requirements={review.requirements}>
        {hasSuggestions(review) && (
          <Notice tone="warning">
            <p>{t('layout.workspace-bundle-save-unsafe-requirements')}</p>
            <Button size="sm" variant="secondary" disabled={isFixed} onClick={onApplyRequirements}>
              {t('layout.workspace-bundle-save-add-safe-requirements')}
            </Button>
          </Notice>
        )}
      </Requirements>
      <AssetChoice publish={publish} review={review} isFixed={isFixed} />
      <Sharing publish={publish} isFixed={isFixed} />
      {review.warnings.map(({ code, message }) => (
        <Notice key={`${code} ${message}`} tone="warning">
          <p>{message}</p>
        </Notice>
      ))}
      <Confirmation
        control="switch"
        className="px-ds-16 py-ds-8"
        label={t('layout.workspace-bundle-save-confirm-secret-free-review')}
        text={t('layout.workspace-bundle-save-review-confirmation')}
        isGiven={isReviewConfirmed}
        isFixed={isFixed || isLoading}
        onChange={publish.confirmReview}
      />
    </>
  );
}

interface RequirementsProps {
  requirements: BundleReview['requirements'];
  children: ReactNode;
}

/**
 * Shows variables and secret slots as one list of cards. The suggested requirements aren't among
 * the cards; the notice about them comes in as children and is drawn below, even if the list is
 * empty.
 */
function Requirements({ requirements, children }: RequirementsProps) {
  const { t } = useTranslation();
  const { environment_variables: variables, secret_slots: slots } = requirements;
  // Builds the translation key from the flag: true gives layout.workspace-bundle-save-sensitive.
  // Both keys have to exist among the texts, and a search for the full key won't find this use.
  const protection = (isSensitive: boolean) =>
    t(`layout.workspace-bundle-save-${isSensitive ? 'sensitive' : 'non-sensitive'}`);
  const duty = (isRequired: boolean) =>
    t(`layout.workspace-bundle-save-${isRequired ? 'required' : 'optional'}`);
  // The prefix keeps React keys apart when a variable and a slot share a name: TOKEN becomes
  // "variable TOKEN" and "slot TOKEN".
  const cards = [
    ...variables.map(({ name, sensitive, required }) => ({
      id: `variable ${name}`,
      name,
      about: `${protection(sensitive)} · ${duty(required)}`,
    })),
    ...slots.map((name) => ({
      id: `slot ${name}`,
      name,
      about: t('layout.workspace-bundle-save-local-secret-slot'),
    })),
  ];
  // Grid items don't shrink below their content by default, so min-w-0 is what lets a long name be
  // truncated. With dir="auto" each name takes its direction from its own letters.
  return (
    <ReviewCard title={t('layout.workspace-bundle-save-requirements-title')}>
      {cards.length === 0 ? (
        <p>{t('layout.workspace-bundle-save-no-requirements')}</p>
      ) : (
        <ul className="grid gap-ds-8 sm:grid-cols-2">
          {cards.map(({ id, name, about }) => (
            <li key={id} className="min-w-0 rounded-field bg-ds-neutral-subtle-default p-ds-8">
              <div dir="auto" className="truncate font-medium text-ds-ink-default-default">
                {name}
              </div>
              <div className="text-ds-text-meta">{about}</div>
            </li>
          ))}
        </ul>
      )}
      {children}
    </ReviewCard>
  );
}

function Sharing({ publish, isFixed }: { publish: BundlePublish; isFixed: boolean }) {
  const { t } = useTranslation();
  // The selector subscribes to the visibility alone, so other changes in the store don't redraw
  // this part by themselves.
  const current = useStore(publish.store, (state) => state.visibility);
  // Radio buttons with the same name exclude each other, so a generated one keeps this group apart
  // from others on the page.
  const name = useId();
  // The real radio buttons are hidden from sight but stay in the page, so keyboard and screen
  // reader work as usual; the label around each is the visible card and draws the focus ring for
  // it. Disabling the fieldset disables both at once. The hidden legend names the group for screen
  // readers, which the card's title alone wouldn't do.
  return (
    <ReviewCard title={t('layout.workspace-bundle-save-sharing')}>
      <fieldset disabled={isFixed} className="grid gap-ds-8 disabled:opacity-60 sm:grid-cols-2">
        <legend className="sr-only">{t('layout.workspace-bundle-save-sharing')}</legend>
        {(['private', 'public'] as const).map((visibility) => (
          <label
            key={visibility}
            className={joinClassNames(
              'relative flex cursor-pointer flex-col rounded-field border bg-ds-neutral-subtle-default p-ds-12 has-focus-visible:ring-2 has-focus-visible:ring-ds-ring-focus',
              visibility === current
                ? 'border-ds-accent-default-default'
                : 'border-ds-hairline-default-default',
            )}
          >
            <input
              type="radio"
              name={name}
              checked={visibility === current}
              onChange={() => publish.setVisibility(visibility)}
              className="sr-only"
            />
            <span className="font-medium text-ds-ink-default-default first-letter:uppercase">
              {t(`layout.workspace-bundle-save-visibility-${visibility}`)}
            </span>
            <span className="text-ds-text-meta">
              {t(`layout.workspace-bundle-save-${visibility}-description`)}
            </span>
          </label>
        ))}
      </fieldset>
    </ReviewCard>
  );
}
