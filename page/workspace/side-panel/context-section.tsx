/*
 * Shows the current skills and connectors in a subsection for each category, and the earlier ones
 * together in a fold at the end. Items are split by scope first and by category second. One row
 * function serves all of these lists, so an item looks and reacts the same wherever it stands.
 */
import { Plug, Sparkles } from 'lucide-react';
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { FallbackPicture } from '#page/kit/components/fallback-picture.tsx';
import { countCurrent, type SessionContextItem, splitByScope } from '../run-reader/index.ts';
import { EarlierRows, PanelRow, PanelSection, Rows } from './panel-section.tsx';

interface Props {
  items: SessionContextItem[];
  onSelect(item: SessionContextItem): void;
}

/** The skills and connectors that the agents have used. */
export const ContextSection = memo(function ContextSection({ items, onSelect }: Props) {
  const { t } = useTranslation();
  const { primary, earlier } = splitByScope(items);
  const row = (item: SessionContextItem) => (
    <PanelRow
      leading={<ContextItemIcon item={item} />}
      label={item.label}
      onClick={() => onSelect(item)}
    />
  );
  const textOf = ({ label }: SessionContextItem) => label;
  // The order here is the order on the screen.
  const groups = [
    ['skill', t('layout.session-panel-skills')],
    ['connector', t('layout.mcp-tools')],
  ] as const;
  return (
    <PanelSection title={t('layout.execution-context')} count={countCurrent(items)}>
      {groups.map(([category, title]) => {
        const own = primary.filter((item) => item.category === category);
        // A category without current items gets no header, even if it has earlier ones, because
        // those are listed below regardless of category.
        if (own.length === 0) return null;
        return (
          <PanelSection key={category} title={title} count={own.length} variant="subcategory">
            <Rows items={own} textOf={textOf}>
              {row}
            </Rows>
          </PanelSection>
        );
      })}
      <EarlierRows items={earlier} textOf={textOf}>
        {row}
      </EarlierRows>
    </PanelSection>
  );
});

/**
 * A skill gets the sparkles, and whatever isn't a skill gets the plug.
 */
function ContextItemIcon({ item: { iconUrl, category } }: { item: SessionContextItem }) {
  const Glyph = category === 'skill' ? Sparkles : Plug;
  return (
    <FallbackPicture src={iconUrl} className="size-4">
      <Glyph aria-hidden size={16} />
    </FallbackPicture>
  );
}
