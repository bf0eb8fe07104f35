/*
 * Draws one skill as a table row that opens its detail page on a click. The row and the link
 * inside it lead to the same address with the same navigation state, so both ways end alike. Cells
 * with content of their own to press carry data-own-clicks, which the row's click handler looks
 * for to stay out of their way. Entries of a Space have neither checkbox nor switch.
 */
import { useTranslation } from 'react-i18next';
import { Link, useLocation, useNavigate } from 'react-router';
import { Badge } from '#page/kit/components/badge.tsx';
import { Checkbox } from '#page/kit/components/checkbox.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { TableCell, TableRow } from '#page/kit/components/table.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import type { WindowedRowAttributes } from '#page/kit/components/windowed-table-body.tsx';
import { type SkillLibraryEntry, skillEntryDescription } from '../library/library-entries.ts';
import { SkillActionsMenu } from '../library/skill-actions-menu.tsx';
import { SkillAgentAccessMenu } from '../library/skill-agent-access-menu.tsx';
import { SkillSwitch } from '../library/skill-switch.tsx';
import { SkillKindBadge, SpaceAgentAccess } from '../library/skill-tags.tsx';
import { useDetailState } from '../library/use-detail-state.ts';

/** Shows in narrow windows the controls whose columns are hidden there. */
export const ROOMY_COLUMN_CLASS = '@max-[740px]:hidden';

interface SkillRowProps {
  entry: SkillLibraryEntry;
  /**
   * Handed over by the windowed table body. They are spread on the row first, so its own class and
   * click handler win over any of the same name.
   */
  attributes: WindowedRowAttributes;
  isSelected: boolean;
  /** Many are being changed together. */
  isLocked: boolean;
  /**
   * Gets the state that is asked for, not the present one.
   */
  onSelect: (id: string, isSelected: boolean) => void;
}

export function SkillRow({ entry, attributes, isSelected, isLocked, onSelect }: SkillRowProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const detailState = useDetailState();
  const detail = useDetailAddress(entry.id);
  const { id, kind, name } = entry;
  const description = skillEntryDescription(entry);
  return (
    <TableRow
      {...attributes}
      data-state={isSelected ? 'selected' : undefined}
      className="cursor-pointer"
      onClick={({ target, currentTarget }) => {
        // A click on the description passes both tests below and opens the detail page. One on the
        // name is left to the link, as the row would otherwise navigate a second time. The search
        // with closest also climbs above the row, so nothing around the table may carry
        // data-own-clicks, or the rows would no longer react.
        const pressed = target as Element;
        // React also reports clicks in menus here, although they are rendered elsewhere.
        const isOnRow = currentTarget.contains(pressed) && !pressed.closest('[data-own-clicks], a');
        if (isOnRow) void navigate(detail, { state: detailState });
      }}
    >
      <TableCell data-own-clicks="" className="cursor-default">
        {kind !== 'space' && (
          <Checkbox
            aria-label={t('agents.library-select', { name })}
            disabled={isLocked}
            checked={isSelected}
            onCheckedChange={(isChecked) => onSelect(id, isChecked === true)}
          />
        )}
      </TableCell>
      <TableCell className="py-0">
        <Link
          to={detail}
          state={detailState}
          dir="auto"
          title={name}
          className={joinClassNames(
            'block w-fit max-w-full truncate rounded-4 font-medium text-ds-ink-default-default hover:underline',
            FOCUS_RING_CLASS,
          )}
        >
          {name}
        </Link>
        {description && (
          <span
            dir="auto"
            title={description}
            className="block w-fit max-w-full truncate text-ds-ink-muted-default text-ds-text-meta"
          >
            {description}
          </span>
        )}
      </TableCell>
      <TableCell className={ROOMY_COLUMN_CLASS}>
        <SkillKindBadge kind={kind} />
      </TableCell>
      <TableCell
        data-own-clicks=""
        className={joinClassNames('cursor-default text-ds-ink-muted-default', ROOMY_COLUMN_CLASS)}
      >
        <SpaceCount entry={entry} />
      </TableCell>
      <TableCell data-own-clicks="" className="cursor-default">
        {/* Aligns its text with the heading. */}
        <div className="-ms-2">
          {kind === 'space' ? (
            <SpaceAgentAccess entry={entry} />
          ) : (
            <SkillAgentAccessMenu skill={entry.skill} />
          )}
        </div>
      </TableCell>
      <TableCell data-own-clicks="" className="cursor-default">
        {kind === 'space' ? (
          <Badge variant="outline" size="sm">
            {t('agents.library-status-profile')}
          </Badge>
        ) : (
          <SkillSwitch entry={entry} isLocked={isLocked} />
        )}
      </TableCell>
      <TableCell data-own-clicks="" className="cursor-default">
        <SkillActionsMenu entry={entry} />
      </TableCell>
    </TableRow>
  );
}

/**
 * An entry of a Space belongs to exactly one, so its count is a fixed 1 with the Space's name as
 * the tooltip. For other kinds the number isn't available, and a dash takes its place. Screen
 * readers skip the bare sign and get a whole phrase instead.
 */
function SpaceCount({ entry }: { entry: SkillLibraryEntry }) {
  const { t } = useTranslation();
  const isOfSpace = entry.kind === 'space';
  const explanation = t('agents.library-space-count-unavailable');
  return (
    <TooltipSimple content={isOfSpace ? entry.spaceName : explanation}>
      <span>
        <span aria-hidden>{isOfSpace ? '1' : '—'}</span>
        <span className="sr-only">
          {isOfSpace ? t('agents.library-space-count', { count: 1 }) : explanation}
        </span>
      </span>
    </TooltipSimple>
  );
}

/**
 * Keeps the other parameters of the address, so the filters are still there beside the detail:
 * skillFilter=space and the skill x give skillFilter=space&skillId=x. As set replaces an earlier
 * skillId, there is never a second one.
 */
function useDetailAddress(skillId: string): { pathname: string; search: string } {
  const { pathname, search } = useLocation();
  const query = new URLSearchParams(search);
  query.set('skillId', skillId);
  return { pathname, search: query.toString() };
}
