import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { BottomBoxHeader } from '../bottom-box-header.tsx';
import type { ComposerInputProps } from '../composer-input.tsx';
import { RichChatInput } from '../rich-input/rich-chat-input.tsx';
import type { ApprovalVariant } from './control-variant.ts';

interface Props {
  variant: ApprovalVariant;
  /** Of the composer whose place it takes. */
  inputProps: ComposerInputProps;
}

export function ApprovalSurface({ variant, inputProps }: Props) {
  const { t } = useTranslation();
  const { header, options, rejectLabel, onApprove, onReject } = variant;
  const isDisabled = variant.disabled || variant.submitting;
  return (
    <div className="flex flex-col gap-3 rounded-card border border-ds-hairline-default-default bg-ds-neutral-subtle-default p-3 has-[[role=textbox]:focus]:border-ds-border-information-default-default">
      <HiddenComposer {...inputProps} />
      <BottomBoxHeader {...pickTexts(header)} isTitleExact />
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="ghost" size="sm" disabled={isDisabled} onClick={onReject}>
          {rejectLabel || t('chat.control-reject')}
        </Button>
        {options.map(({ scope, label }) => (
          <Button
            key={scope}
            tone="success"
            size="sm"
            disabled={isDisabled}
            onClick={() => onApprove(scope)}
          >
            {label}
          </Button>
        ))}
      </div>
    </div>
  );
}

/** Whoever is typing when the approval appears goes on with their message, and presses no button. */
function HiddenComposer({ value = '', onChange, placeholder, textareaRef }: ComposerInputProps) {
  return (
    <RichChatInput
      ref={textareaRef}
      {...{ value, onChange, placeholder }}
      onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      className="sr-only"
    />
  );
}

/** The other parts of a header only apply to text input. */
function pickTexts({ title, description }: ApprovalVariant['header'] = {}) {
  return { title, description };
}
