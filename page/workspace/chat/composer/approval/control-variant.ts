import type { Translate } from '#page/foundation/texts/translation.ts';
import type { InteractionRequest } from '#page/run-engine/chat/task/task-types.ts';
import type { BottomBoxHeaderProps } from '../bottom-box-header.tsx';

interface VariantState {
  header?: BottomBoxHeaderProps;
  disabled?: boolean;
  submitting?: boolean;
}

/** The user writes text. */
interface InputVariant extends VariantState {
  kind: 'input';
}

/** The user approves or rejects an action. */
export interface ApprovalVariant extends VariantState {
  kind: 'approval';
  options: ApprovalOption[];
  rejectLabel?: string;
  onApprove(scope: ApprovalScope): void;
  onReject(): void;
}

/** What the bottom box asks of the user. */
export type ControlVariant = InputVariant | ApprovalVariant;

/** How far an approval reaches. */
export type ApprovalScope = 'once' | 'run' | 'space';

interface ApprovalOption {
  scope: ApprovalScope;
  label: string;
  description: string;
}

const SCOPES = ['once', 'run', 'space'] as const;

function buildApprovalOptions(
  { allowed_scopes = [] }: Pick<InteractionRequest, 'allowed_scopes'>,
  t: Translate,
): ApprovalOption[] {
  const asked = new Set(allowed_scopes ?? []);
  const known = [...asked].flatMap((scope) => SCOPES.find((one) => one === scope) ?? []);
  return (known.length > 0 ? known : (['once'] as const)).map((scope) => ({
    scope,
    label: t(`chat.control-approve-${scope}`),
    description: t(`chat.control-approve-${scope}-description`),
  }));
}

interface ApprovalRequest extends Pick<ApprovalVariant, 'submitting' | 'onApprove' | 'onReject'> {
  interaction: InteractionRequest;
  fallbackQuestion: string;
  t: Translate;
}

/** Null for a request that is answered with text. */
export function buildLegacyApprovalVariant({
  interaction,
  fallbackQuestion,
  t,
  ...answering
}: ApprovalRequest): ApprovalVariant | null {
  if (interaction.interaction_type !== 'approval') return null;
  return {
    kind: 'approval',
    header: {
      eyebrow: t('chat.control-input-required'),
      title:
        interaction.question ||
        fallbackQuestion ||
        interaction.title ||
        t('chat.control-approval-required'),
    },
    options: buildApprovalOptions(interaction, t),
    ...answering,
  };
}

interface ComposerVariants {
  humanInteractionVariant?: ControlVariant | null;
  composerVariant?: ControlVariant | 'input';
}

/** A request from an agent takes precedence over the composer's own content. */
export function resolveComposerVariant({
  humanInteractionVariant,
  composerVariant = 'input',
}: ComposerVariants) {
  return humanInteractionVariant
    ? { variant: humanInteractionVariant, source: 'human_interaction' as const, isControlled: true }
    : { variant: composerVariant, source: 'composer' as const, isControlled: false };
}
