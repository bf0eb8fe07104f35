import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { useAttaching } from '../attachments/use-attaching.ts';
import { BottomBoxHeader } from '../bottom-box-header.tsx';
import type { ComposerInputProps } from '../composer-input.tsx';
import { RichChatInput } from '../rich-input/rich-chat-input.tsx';
import { ApprovalDetails } from './approval-details.tsx';
import type { ApprovalVariant } from './control-variant.ts';

interface Props {
  variant: ApprovalVariant;
  /** Of the composer whose place it takes. */
  inputProps: ComposerInputProps;
}

export function ApprovalSurface({ variant, inputProps }: Props) {
  const { t } = useTranslation();
  const { header, interaction, scopes, submitting, onApprove, onReject } = variant;
  return (
    <div className="flex flex-col gap-3 rounded-card border border-ds-hairline-default-default bg-ds-neutral-subtle-default p-3 has-[[role=textbox]:focus]:border-ds-border-information-default-default">
      <HiddenComposer {...inputProps} />
      <BottomBoxHeader {...header} />
      <ApprovalDetails interaction={interaction} />
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="ghost" size="sm" isBusy={submitting} onClick={onReject}>
          {t('chat.control-reject')}
        </Button>
        {scopes.map((scope) => (
          <Button
            key={scope}
            tone="success"
            size="sm"
            isBusy={submitting}
            onClick={() => onApprove(scope)}
          >
            {t(`chat.control-approve-${scope}`)}
          </Button>
        ))}
      </div>
    </div>
  );
}

/** Keeps the focus of a user who is typing when the approval appears, so that no key presses a button. */
function HiddenComposer(props: ComposerInputProps) {
  const { value, onChange, onFilesChange, draftId, placeholder, textareaRef } = props;
  const { t } = useTranslation();
  const { attachPasted } = useAttaching(onFilesChange, draftId);
  return (
    // The request around it reads out whatever changes in it.
    <div aria-live="off" className="sr-only">
      <RichChatInput
        ref={textareaRef}
        {...{ value, onChange, placeholder }}
        onPasteFiles={attachPasted}
        onEnter={() => toast.error(t('chat.use-approval-card'), { id: 'use-approval-card' })}
      />
    </div>
  );
}
