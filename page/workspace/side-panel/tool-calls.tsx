/*
 * Shows the calls of one skill or connector in a dialog. Each call is first given a name, then
 * LongList passes the rows to render to its child function. A note appears if there are no calls.
 */
import { useTranslation } from 'react-i18next';
import { DialogContentSection, DialogHeader } from '#page/kit/components/dialog.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import { toolActionLabel } from '#page/run-engine/chat/index.ts';
import { renderToolkitIcon } from '../agents/toolkit-icons.tsx';
import { RequestResponseDetails } from '../chat/messages/cards/request-response-details.tsx';
import type { SessionContextItem } from '../run-reader/index.ts';

/** About as high as a call with a short request and response. */
const CALL_HEIGHT = 180;

/** Everything that a skill or connector was asked, and what it answered. */
export function ToolCalls({ item: { label, calls } }: { item: SessionContextItem }) {
  const { t } = useTranslation();
  // The names are made up front, because both the text given to LongList and the headings use
  // them. A call without a method is named after the item and its place among all calls, counted
  // from 1: the third call gets number 3 even if the first two have methods.
  const numbered = calls.map((call, index) => {
    const name = call.method
      ? toolActionLabel(call.toolkitName, call.method)
      : t('layout.session-panel-call', { name: label, number: index + 1 });
    // Makes a copy, since the call belongs to the panel's model, whose unchanged objects are used
    // again in later renders.
    return { ...call, name };
  });
  // The key of a row joins the task's id and the call's, so that calls with the same id in
  // different tasks stay apart.
  return (
    <>
      <DialogHeader
        title={label || t('layout.session-panel-tool-calls')}
        subtitle={t('layout.session-panel-tool-history')}
      />
      <DialogContentSection>
        <LongList
          items={numbered}
          textOf={({ name, input, output }) => [name, input, output].join('\n')}
          rowHeight={CALL_HEIGHT}
        >
          {(part) =>
            part.map(({ id, taskId, toolkitName, name, input, output }) => (
              <article
                key={`${taskId}:${id}`}
                className="mb-3 flex flex-col gap-2 rounded-card border border-ds-hairline-subtle-default p-3"
              >
                <h3 className="flex items-center gap-2 font-medium text-ds-text-base">
                  {renderToolkitIcon(toolkitName)}
                  <span dir="auto" className="min-w-0 truncate">
                    {name}
                  </span>
                </h3>
                <RequestResponseDetails
                  input={input}
                  output={output}
                  inputLabel={t('layout.session-panel-request')}
                  outputLabel={t('layout.session-panel-response')}
                />
              </article>
            ))
          }
        </LongList>
        {calls.length === 0 && (
          <p className="text-ds-ink-muted-default text-ds-text-base">
            {t('layout.session-panel-no-call-details')}
          </p>
        )}
      </DialogContentSection>
    </>
  );
}
