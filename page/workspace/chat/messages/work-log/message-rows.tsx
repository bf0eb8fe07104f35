/*
 * Draws what is said in the work log: messages in one kind of row, and questions to the user in
 * another. Messages are rendered as Markdown unless they come from a toolkit, which gives
 * shortened plain text. A question is an interactive card while findOpenCard returns one, and its
 * answer is recorded under the task and the interaction's id. Otherwise it is a static receipt of
 * question and answer.
 */
import { useTranslation } from 'react-i18next';
import { capitalizeFirst } from '#page/foundation/texts/formats.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { getTaskRecord } from '#page/run-engine/chat/index.ts';
import { recordAnswer } from '#page/run-engine/control/index.ts';
import { countAsMessage } from '../../../drafts/session-drafts.ts';
import { findOpenCard, type HumanInputItem, type MessageItem } from '../../../run-reader/index.ts';
import { CompactMarkdown } from '../cards/compact-markdown.tsx';
import { ShinyText } from '../cards/shiny-text.tsx';
import { HumanInteractionCard } from '../interactions/human-interaction-card.tsx';

const NARRATION_LENGTH = 200;

export function InlineMessageRow({
  text,
  source,
  running,
}: Pick<MessageItem, 'text' | 'source' | 'running'>) {
  const whole = text.trim();
  if (source !== 'toolkit_message') {
    return (
      <CompactMarkdown
        content={capitalize(whole)}
        className={joinClassNames('py-1', source === 'notice' && 'text-ds-ink-subtle-default!')}
      />
    );
  }
  // The ellipsis counts towards the limit: 250 characters become 199 and the ellipsis, 200 in all,
  // while a text of exactly 200 stays whole.
  const isLong = whole.length > NARRATION_LENGTH;
  // Without a capital, since tools name the commands and files that they use.
  const shown = isLong ? `${whole.slice(0, NARRATION_LENGTH - 1)}…` : whole;
  return (
    <p
      dir="auto"
      className="wrap-anywhere whitespace-pre-wrap py-1 text-ds-ink-subtle-default text-ds-text-base"
    >
      {running ? <ShinyText text={shown} speed={2.5} /> : shown}
    </p>
  );
}

/** Unless it begins with a name, such as that of a file or an address. */
function capitalize(text: string): string {
  // The first run of lowercase letters has to be followed by a space or the end of the text, with
  // punctuation allowed between. So 'reading files' becomes 'Reading files', while 'config.json is
  // ready' stays, as a letter follows the dot.
  return text.replace(/^\p{Ll}+(?=[.,:;!?…]*(?:\s|$))/u, capitalizeFirst);
}

interface ReceiptProps {
  taskId: string;
  item: HumanInputItem;
  readOnly: boolean;
}

/** An agent's question with its answer, or with the controls to answer it. */
export function HumanInputReceiptRow({ taskId, item, readOnly }: ReceiptProps) {
  const { t } = useTranslation();
  const { question, response, isExpired } = item;
  const openCard = findOpenCard(item);
  if (openCard) {
    return (
      <div className="py-1">
        <HumanInteractionCard
          interaction={openCard}
          readOnly={readOnly}
          onResolved={(answer) => {
            // The project is looked up when the answer arrives, not when the row is drawn.
            countAsMessage(getTaskRecord(taskId)?.projectId ?? '');
            recordAnswer(taskId, openCard.interaction_id, answer);
          }}
        />
      </div>
    );
  }
  // Without an answer, the first line says whether the input has expired or is still required. The
  // answer is shown as plain text with its line breaks kept, whereas the question is Markdown.
  return (
    <div className="my-1 flex flex-col gap-2 rounded-field bg-ds-neutral-default-default/60 px-3 py-2 text-ds-text-base">
      {!response && (
        <p className="text-ds-ink-subtle-default text-ds-text-meta">
          {t(isExpired ? 'chat.timeline-input-expired' : 'chat.input-required')}
        </p>
      )}
      {question && (
        <div>
          <p className="text-ds-ink-subtle-default text-ds-text-meta">{t('chat.question')}</p>
          <CompactMarkdown content={question} />
        </div>
      )}
      {response && (
        <div>
          <p className="text-ds-ink-subtle-default text-ds-text-meta">{t('chat.answer')}</p>
          <p dir="auto" className="wrap-anywhere whitespace-pre-wrap text-ds-ink-muted-default">
            {response}
          </p>
        </div>
      )}
    </div>
  );
}
