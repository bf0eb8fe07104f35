/*
 * Shows the parts of an approval request that are filled in: the operation with its targets, the
 * arguments folded away, and the resources that a lasting approval would cover. Each part is left
 * out if its data is missing; with none left, the box is empty and CSS hides it, so it takes up no
 * gap in the surface around it.
 */
import { useTranslation } from 'react-i18next';
import { VerbatimBox, VerbatimLines } from '#page/kit/components/verbatim-text.tsx';
import type { InteractionRequest } from '#page/run-engine/chat/index.ts';

const SHOWN_RESOURCES = 3;

/** What exactly is approved, as far as the question doesn't say it. */
export function ApprovalDetails({ interaction }: { interaction: InteractionRequest }) {
  const { t } = useTranslation();
  const { operation, target_resources, display_arguments, rule_matcher: rule } = interaction;
  // Blank entries go before the cut, so they don't use up places: of '', a, b, c, d, the first
  // three shown are a, b and c. Resources appear only beneath an operation.
  const resources = (target_resources ?? []).filter(Boolean).slice(0, SHOWN_RESOURCES);
  // Null and an empty object both count as no arguments.
  const hasArguments = Object.keys(display_arguments ?? {}).length > 0;
  return (
    <div className="flex min-w-0 flex-col gap-2 text-ds-ink-muted-default text-ds-text-meta empty:hidden">
      {operation && (
        <div>
          <p dir="auto">{operation}</p>
          {resources.map((resource) => (
            <p key={resource} dir="ltr" title={resource} className="truncate font-mono">
              {resource}
            </p>
          ))}
        </div>
      )}
      {hasArguments && (
        <details>
          <summary className="cursor-pointer">{t('chat.control-review-arguments')}</summary>
          <VerbatimBox dir="ltr" className="mt-2 max-h-40 bg-ds-neutral-default-default p-2">
            <VerbatimLines text={JSON.stringify(display_arguments, null, 2)} />
          </VerbatimBox>
        </details>
      )}
      {rule?.resource_pattern && (
        <p className="wrap-anywhere">
          {t('chat.control-persistent-approval-applies-to')}{' '}
          <bdi>{rule.display_operation || rule.action_pattern}</bdi>{' '}
          <code dir="ltr" className="font-mono">
            {rule.resource_pattern}
          </code>
        </p>
      )}
    </div>
  );
}
