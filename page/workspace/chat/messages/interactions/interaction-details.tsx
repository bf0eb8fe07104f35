/*
 * Renders up to three parts of a request: the operation with its resources, the arguments as
 * indented JSON in a fold, and what a lasting approval would apply to. A part without data is left
 * out, so a bare request renders nothing.
 */
import { useTranslation } from 'react-i18next';
import type { RuleMatcher } from '#api/run-stream.ts';
import type { InteractionRequest } from '#page/run-engine/chat/task/task-types.ts';

const SHOWN_RESOURCES = 3;

/** What exactly an agent wants to do, and to which files or addresses. */
export function InteractionDetails({ interaction }: { interaction: InteractionRequest }) {
  const { t } = useTranslation();
  const { operation, target_resources = [], display_arguments } = interaction;
  // Widened by a readable name for the operation, which is shown in preference to the action
  // pattern.
  const rule: (RuleMatcher & { display_operation?: string }) | undefined = interaction.rule_matcher;
  // Empty entries are removed before the cut, so they take no place: '', a, b, c, d gives a, b, c.
  const resources = target_resources.filter(Boolean).slice(0, SHOWN_RESOURCES);
  // Missing arguments and an empty object count the same, which avoids a fold with nothing in it.
  const hasArguments = Object.keys(display_arguments ?? {}).length > 0;
  return (
    <>
      {(operation || resources.length > 0) && (
        <div className="flex flex-col gap-1">
          {operation && <p>{operation}</p>}
          {resources.map((resource) => (
            <p
              key={resource}
              title={resource}
              className="truncate font-mono text-ds-code-small text-ds-ink-muted-default"
            >
              {resource}
            </p>
          ))}
        </div>
      )}
      {hasArguments && (
        <details className="text-ds-ink-muted-default text-ds-text-meta">
          <summary className="cursor-pointer">{t('chat.control-review-arguments')}</summary>
          <pre className="mt-2 max-h-48 overflow-auto rounded-field bg-ds-neutral-default-default p-3 font-mono text-ds-code-small">
            {JSON.stringify(display_arguments, null, 2)}
          </pre>
        </details>
      )}
      {rule?.resource_pattern && (
        <p className="wrap-anywhere text-ds-ink-muted-default text-ds-text-meta">
          {t('chat.control-persistent-approval-applies-to')}{' '}
          {rule.display_operation || rule.action_pattern}{' '}
          <code className="font-mono text-ds-code-small">{rule.resource_pattern}</code>
        </p>
      )}
    </>
  );
}
