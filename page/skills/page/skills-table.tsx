/*
 * Draws the filtered skills as a table whose body is windowed, so that long lists stay quick. The
 * checkbox in the header and those in the rows work on the one selection handed in, and no part of
 * it is kept here. Widths are set once in the column group; the two columns that vanish in narrow
 * containers need the same class there, in the header and in the rows.
 */
import { useTranslation } from 'react-i18next';
import { Checkbox } from '#page/kit/components/checkbox.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { Table, TableHead, TableHeader, TableRow } from '#page/kit/components/table.tsx';
import { WindowedTableBody } from '#page/kit/components/windowed-table-body.tsx';
import type { SkillLibraryEntry } from '../library/library-entries.ts';
import { ROOMY_COLUMN_CLASS, SkillRow } from './skill-row.tsx';
import type { SkillSelection } from './use-skill-selection.ts';

/**
 * Has to fit what SkillRow draws. Its name and description are each cut to one line, so long texts
 * can't make a row taller.
 */
const SKILL_ROW_HEIGHT = 56;

interface SkillsTableProps {
  view: SkillLibraryEntry[];
  selection: SkillSelection;
}

export function SkillsTable({ view, selection }: SkillsTableProps) {
  const { t } = useTranslation();
  const { selectableCount, selectedCount, isChanging, toggleAll } = selection;
  // Without selectable entries both counts are 0 and equal, yet the box must stay empty. With 2 of
  // 5 selected it is indeterminate, with 5 of 5 ticked.
  const isAllSelected = selectableCount > 0 && selectedCount === selectableCount;

  // The row count includes the header, so 30 entries give 31. It is stated because assistive
  // technology can't count rows that the windowed body has left out.
  return (
    <Table
      aria-label={t('agents.library-title')}
      aria-rowcount={view.length + 1}
      containerClassName="@container"
      className="min-w-[480px] table-fixed text-ds-text-base"
    >
      <colgroup>
        <col className="w-10" />
        <col />
        <col className={joinClassNames('w-36', ROOMY_COLUMN_CLASS)} />
        <col className={joinClassNames('w-20', ROOMY_COLUMN_CLASS)} />
        <col className="w-42" />
        <col className="w-32 @max-[560px]:w-24" />
        <col className="w-12" />
      </colgroup>
      <TableHeader>
        <TableRow className="hover:bg-transparent">
          <TableHead scope="col">
            <Checkbox
              aria-label={t('agents.library-select-all')}
              disabled={selectableCount === 0 || isChanging}
              checked={isAllSelected || (selectedCount > 0 && 'indeterminate')}
              onCheckedChange={(isChecked) => toggleAll(isChecked === true)}
            />
          </TableHead>
          <TableHead scope="col">{t('agents.library-name')}</TableHead>
          <TableHead scope="col" className={ROOMY_COLUMN_CLASS}>
            {t('agents.library-scope')}
          </TableHead>
          <TableHead scope="col" className={ROOMY_COLUMN_CLASS}>
            {t('agents.library-spaces-column')}
          </TableHead>
          <TableHead scope="col">{t('agents.library-agent-access-column')}</TableHead>
          <TableHead scope="col">{t('agents.library-status-filter')}</TableHead>
          <TableHead scope="col">
            <span className="sr-only">{t('layout.more-actions')}</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <WindowedTableBody items={view} idOf={({ id }) => id} rowHeight={SKILL_ROW_HEIGHT}>
        {(entry, attributes) => (
          <SkillRow
            entry={entry}
            attributes={attributes}
            isSelected={selection.ids.has(entry.id)}
            isLocked={isChanging}
            onSelect={selection.toggle}
          />
        )}
      </WindowedTableBody>
    </Table>
  );
}
