/*
 * Draws what a user typed, with addresses, connectors and skills made into links and chips. The
 * text is cut in two passes: first at the skill references in double braces, then
 * `renderRichTextSpans` splits what lies between them into tokens. The pieces are kept until the
 * content, the translation or the way to open an address changes.
 */
import { Fragment, type ReactNode, use, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { MarkdownContext } from '#page/kit/markdown/surroundings.ts';
import { normalizeRichUrl, tokenizeRichText } from '#page/kit/rich-text.ts';
import { SkillChip } from '../../mention-chips.tsx';
import { ConnectorMention, SkillMention } from '../../mentions-in-text.tsx';

function renderRichTextSpans(text: string, openAddress: (address: string) => void): ReactNode[] {
  // The index is part of the key because a type can occur many times in one text.
  return tokenizeRichText(text).map(({ type, text: piece }, index) => {
    const key = `${type}-${index}`;
    // False for other types. An address that can't be normalized gives nothing usable either, and
    // is then drawn as plain text by the last return.
    const url = type === 'url' && normalizeRichUrl(piece);
    if (url) {
      return (
        <a
          key={key}
          href={url}
          target="_blank"
          rel="noopener noreferrer"
          className="text-ds-information-text underline underline-offset-2"
          onClick={(event) => {
            event.stopPropagation();
            // Without this the browser would follow the link into a new tab, besides what
            // `openAddress` does.
            event.preventDefault();
            openAddress(url);
          }}
        >
          {piece}
        </a>
      );
    }
    if (type === 'connector') return <ConnectorMention key={key} text={piece} />;
    if (type === 'skill') return <SkillMention key={key} text={piece} />;
    return <Fragment key={key}>{piece}</Fragment>;
  });
}

interface Props {
  content: string;
  /** "compact" is a single muted line. */
  variant?: 'card' | 'compact';
}

export function UserContentText({ content, variant = 'card' }: Props) {
  const { t } = useTranslation();
  const { openAddress } = use(MarkdownContext);
  const pieces = useMemo(() => {
    // Messages refer to skills as "{{name}}"; "{{@…}}" is left as typed.
    return content.split(/(\{\{[^}]+\}\})/).map((part, index) => {
      // The group in the pattern makes `split` keep the references, at the odd places: "Use
      // {{pdf}} now" becomes "Use ", "{{pdf}}" and " now", and the piece at 1 gives the name "pdf"
      // and the chip "#pdf". At even places the name is meaningless, so the index is checked as
      // well.
      const name = part.slice(2, -2).trim();
      const isSkill = index % 2 === 1 && !name.startsWith('@');
      if (!isSkill) return renderRichTextSpans(part, openAddress);
      return (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text are known by their place.
        <SkillChip key={index} text={`#${name}`} title={t('chat.open-skill-folder')} />
      );
    });
  }, [content, openAddress, t]);
  return (
    <div
      dir="auto"
      className={joinClassNames(
        'text-ds-text-base',
        variant === 'compact'
          ? 'truncate text-ds-ink-muted-default'
          : 'wrap-anywhere whitespace-pre-wrap text-ds-ink-default-default',
      )}
    >
      {pieces}
    </div>
  );
}
