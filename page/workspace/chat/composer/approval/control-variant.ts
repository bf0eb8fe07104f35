import type { Translate } from '#page/foundation/texts/translation.ts';
import {
  type ApprovalScope,
  approvalScopesOf,
  type InteractionRequest,
  splitApproval,
} from '#page/run-engine/chat/index.ts';
import type { BottomBoxHeaderProps } from '../bottom-box-header.tsx';

/** The user writes text. */
interface InputVariant {
  kind: 'input';
  header?: BottomBoxHeaderProps;
}

/** The user approves or rejects an action. */
export interface ApprovalVariant {
  kind: 'approval';
  header: Pick<BottomBoxHeaderProps, 'purpose' | 'details' | 'isChange'> & { title: string };
  interaction: InteractionRequest;
  /** Each has a button. */
  scopes: ApprovalScope[];
  submitting?: boolean;
  onApprove(scope: ApprovalScope): void;
  onReject(): void;
}

/** What the bottom box asks of the user. */
export type ControlVariant = InputVariant | ApprovalVariant;

interface ApprovalRequest extends Pick<ApprovalVariant, 'submitting' | 'onApprove' | 'onReject'> {
  interaction: InteractionRequest;
  fallbackQuestion: string;
  /** The member of a team that asks. */
  agentName?: string;
  t: Translate;
}

/** Null for a request that is answered with text. */
export function buildLegacyApprovalVariant({
  interaction,
  fallbackQuestion,
  agentName,
  t,
  ...answering
}: ApprovalRequest): ApprovalVariant | null {
  if (interaction.interaction_type !== 'approval') return null;
  const question =
    interaction.question ||
    fallbackQuestion ||
    interaction.title ||
    t('chat.control-approval-required');
  const { title, details } = splitApproval(question);
  return {
    kind: 'approval',
    header: {
      title: agentName ? t('common.label-value', { label: agentName, value: title }) : title,
      purpose: interaction.purpose,
      details,
      isChange: interaction.shows_change,
    },
    interaction,
    scopes: approvalScopesOf(interaction),
    ...answering,
  };
}
