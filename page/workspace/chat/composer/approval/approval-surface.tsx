/*
 * Asks the user to approve or reject what an agent wants to do, with a header, the details and a
 * row of buttons. It holds no state: the answer goes out through `onApprove`, with the chosen
 * scope, or `onReject`. While `submitting` is set, all the buttons are busy together. The border
 * follows the focus of a textbox elsewhere in the surrounding box.
 */
import { useTranslation } from 'react-i18next';
import { Button, LATE_CLICKS_CLASS } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { BottomBoxHeader } from '../bottom-box-header.tsx';
import { ApprovalDetails } from './approval-details.tsx';
import type { ApprovalVariant } from './control-variant.ts';

/** Takes the place of the composer, which goes on taking what is typed. */
export function ApprovalSurface({
  header,
  interaction,
  scopes,
  submitting,
  onApprove,
  onReject,
}: ApprovalVariant) {
  // A scope is also the end of its button's text key, so a new scope needs a
  // `chat.control-approve-` text.
  const { t } = useTranslation();
  return (
    <div className="flex flex-col gap-3 rounded-card border border-ds-hairline-default-default bg-ds-neutral-subtle-default p-3 group-has-[[role=textbox]:focus]/box:border-ds-border-information-default-default">
      <BottomBoxHeader {...header} />
      <ApprovalDetails interaction={interaction} />
      <div className={joinClassNames('flex flex-wrap justify-end gap-2', LATE_CLICKS_CLASS)}>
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
