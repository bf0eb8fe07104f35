/*
 * Renders the opened part of a line in the detailed log, either for a tool invocation or for a
 * timeline node. For nodes, the kind decides the form, and small private components draw the kinds
 * that need more than a line of text. Missing texts are left out or replaced by a general one. A
 * changed file gets a button that opens its review through the page tab store.
 */
import { File } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { formatToolTitle } from '#page/run-engine/chat/index.ts';
import type {
  ArtifactNode,
  InteractionNode,
  PlanNode,
  TimelineNode,
} from '#page/run-engine/events/index.ts';
import { CompactMarkdown } from '../../chat/messages/cards/compact-markdown.tsx';
import { RequestResponseDetails } from '../../chat/messages/cards/request-response-details.tsx';
import {
  normalizeRelativePath,
  shownAgentName,
  type ToolInvocation,
} from '../../run-reader/index.ts';
import { activityTitle, joinTexts, STATUS_TEXTS } from './trace-texts.ts';

export function ToolInvocationDetails({ invocation }: { invocation: ToolInvocation }) {
  const { t } = useTranslation();
  // The names have defaults, so both helpers below get a string even where the invocation has
  // none; results that come back empty are filtered out.
  const { toolkitName = '', methodName = '', agentName = '', input, output, detail } = invocation;
  const lines = [formatToolTitle(toolkitName, methodName), shownAgentName(agentName)].filter(
    Boolean,
  );
  // All four must be missing for the fallback. A `detail` alone is enough to go on, and it is
  // shown below only when there is neither input nor output.
  if (lines.length === 0 && !input && !output && !detail) {
    return <p>{t('chat.no-additional-details')}</p>;
  }
  return (
    <>
      {lines.map((line) => (
        <p key={line} className="truncate text-ds-ink-subtle-default">
          {line}
        </p>
      ))}
      <RequestResponseDetails
        input={input}
        output={output}
        inputLabel={t('chat.input')}
        outputLabel={t('chat.output')}
      >
        {!input && !output && detail && (
          <p className="whitespace-pre-wrap text-ds-ink-muted-default">{detail}</p>
        )}
      </RequestResponseDetails>
    </>
  );
}

export function TraceRowDetails({ node }: { node: TimelineNode }) {
  const { t } = useTranslation();
  switch (node.kind) {
    case 'message':
      return <CompactMarkdown content={node.content} />;
    case 'interaction':
      return <QuestionAndAnswer node={node} />;
    // The title and the detail share one paragraph, while input and output go to their own
    // component. An agent's activity is titled through activityTitle, so the opened line names it
    // as the closed one does.
    case 'activity':
      return (
        <>
          <p className="whitespace-pre-wrap">{joinTexts(activityTitle(node), node.detail)}</p>
          <RequestResponseDetails input={node.input} output={node.output} />
        </>
      );
    case 'notice':
      return <TitledText title={node.title} text={node.content} />;
    case 'step':
      return <TitledText title={node.title} text={node.summary} />;
    case 'plan':
      return <PlanDetails node={node} />;
    case 'artifact':
      return <ChangedFile node={node} />;
    case 'run_status':
      // A missing or empty reason gives way to the general text, so that the opened line still
      // says something.
      return <p>{node.reason || t('chat.run-status')}</p>;
    case 'unknown':
      return <p>{t('chat.timeline-unsupported-event')}</p>;
  }
}

/**
 * Either text may be missing or empty, and its paragraph is then not drawn at all.
 */
function TitledText({ title, text }: { title?: string; text?: string }) {
  return (
    <>
      {title && <p className="font-medium">{title}</p>}
      {text && <p className="whitespace-pre-wrap">{text}</p>}
    </>
  );
}

function QuestionAndAnswer({ node: { prompt, response } }: { node: InteractionNode }) {
  const { t } = useTranslation();
  const parts = [
    [t('chat.question'), prompt],
    [t('chat.answer'), response],
  ] as const;
  // A pair without text draws nothing, so a question not yet answered shows its prompt without an
  // empty answer heading. The translated labels serve as keys and have to differ.
  return parts.map(
    ([label, text]) =>
      text && (
        <div key={label}>
          <p className="text-ds-ink-subtle-default uppercase">{label}</p>
          <p dir="auto" className="whitespace-pre-wrap">
            {text}
          </p>
        </div>
      ),
  );
}

/**
 * Tasks keep the order of the node. A task titled 'Brew' is listed as 'Brew', a middle dot and the
 * translated text of its status.
 */
function PlanDetails({ node: { title, summary, tasks } }: { node: PlanNode }) {
  const { t } = useTranslation();
  return (
    <>
      <TitledText title={title || t('chat.plan')} text={summary} />
      <ol>
        {tasks.map((task) => (
          <li key={task.id}>{joinTexts(task.title, t(STATUS_TEXTS[task.status]))}</li>
        ))}
      </ol>
    </>
  );
}

function ChangedFile({ node: { runId, relativePath, path } }: { node: ArtifactNode }) {
  const { t } = useTranslation();
  // When this is null, the button still shows the file's name but is disabled and has no tooltip.
  // The review is opened with the normalized path, while the label shows the path as the node
  // holds it.
  const reviewed = normalizeRelativePath(relativePath);
  return (
    <TooltipSimple content={t('chat.review-this-change')} enabled={reviewed !== null}>
      <Button
        variant="outline"
        size="xs"
        className="self-start"
        disabled={reviewed === null}
        onClick={() => getPageTabStore().openReviewPreview({ runId, path: reviewed })}
      >
        <File aria-hidden />
        {relativePath || path}
      </Button>
    </TooltipSimple>
  );
}
