/*
 * Maps a runtime status to the tone and texts of a notice and, where the user has something to
 * resolve, lists the issues below it.
 */
import { useTranslation } from 'react-i18next';
import { Notice } from '#page/kit/components/notice.tsx';
import { runtimeIssueTexts } from './runtime-issues.ts';

const BOXES = {
  ready: { tone: 'success', title: 'runtime-ready', text: 'runtime-ready-description' },
  needs_confirmation: {
    tone: 'warning',
    title: 'mcp-review-required',
    text: 'mcp-review-description',
  },
  unavailable: {
    tone: 'error',
    title: 'runtime-unavailable',
    text: 'runtime-unavailable-description',
  },
  unknown: {
    tone: 'neutral',
    title: 'runtime-check-unavailable',
    text: 'runtime-check-description',
  },
} as const;

interface RuntimeReadinessProps {
  status: string | null | undefined;
  issues: unknown;
}

/** Shows whether tasks can run in the installed Space. */
export function RuntimeReadiness({ status, issues }: RuntimeReadinessProps) {
  const { t } = useTranslation();
  // A null, missing or unfamiliar status matches no key and falls back to the 'unknown' box.
  const known = Object.keys(BOXES).find((one) => one === status) as keyof typeof BOXES | undefined;
  const { tone, title, text } = BOXES[known ?? 'unknown'];
  // For 'ready' and unknown statuses, the issues are ignored even if some were passed.
  const isOpen = known === 'needs_confirmation' || known === 'unavailable';
  // The texts contain no duplicates, which lets each one serve as its own React key below.
  const messages = isOpen ? runtimeIssueTexts(issues, t) : [];
  return (
    <Notice tone={tone} title={t(`layout.workspace-bundle-${title}`)}>
      <p>{t(`layout.workspace-bundle-${text}`)}</p>
      {messages.length > 0 && (
        <ul className="list-disc ps-ds-16">
          {messages.map((message) => (
            <li key={message}>{message}</li>
          ))}
        </ul>
      )}
    </Notice>
  );
}
