import { Fragment, useDeferredValue, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Checkbox } from '#page/kit/components/checkbox.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { Table, TableBody, TableHead, TableHeader, TableRow } from '#page/kit/components/table.tsx';
import { useVisibleRows } from '#page/kit/visible-rows.ts';
import type { SkillLibraryEntry } from '../library/library-entries.ts';
import { ROOMY_COLUMN_CLASS, SKILL_ROW_HEIGHT, SkillRow } from './skill-row.tsx';
import type { SkillSelection } from './use-skill-selection.ts';

/** As many as most windows show. */
const FIRST_ROWS = 14;

interface SkillsTableProps {
  view: SkillLibraryEntry[];
  selection: SkillSelection;
}

/** Renders only the rows near the visible area. */
export function SkillsTable({ view, selection }: SkillsTableProps) {
  const { t } = useTranslation();
  const body = useRef<HTMLTableSectionElement>(null);
  const { first, end: last } = useVisibleRows(body, SKILL_ROW_HEIGHT);
  // What is below the edge of the window can come a moment later.
  const isOpen = useDeferredValue(true, false);
  const end = isOpen ? last : FIRST_ROWS;
  // Removing the focused row would also lose the keyboard's position on the page.
  const [focusedId, setFocusedId] = useState<string>();
  const { selectableCount, selectedCount, isChanging, toggleAll } = selection;
  const isAllSelected = selectableCount > 0 && selectedCount === selectableCount;
  let next = 0;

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
        <col className={joinClassNames('w-32', ROOMY_COLUMN_CLASS)} />
        <col className={joinClassNames('w-20', ROOMY_COLUMN_CLASS)} />
        <col className="w-36" />
        <col className="w-32" />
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
      <TableBody ref={body}>
        {view.map((entry, index) => {
          if ((index < first || index >= end) && entry.id !== focusedId) return null;
          const skipped = index - next;
          next = index + 1;
          return (
            <Fragment key={entry.id}>
              <Gap rows={skipped} />
              <SkillRow
                entry={entry}
                rowIndex={index + 2}
                isSelected={selection.ids.has(entry.id)}
                isLocked={isChanging}
                onSelect={selection.toggle}
                onFocus={setFocusedId}
              />
            </Fragment>
          );
        })}
        <Gap rows={view.length - next} />
      </TableBody>
    </Table>
  );
}

/** In place of rows that aren't rendered. */
function Gap({ rows }: { rows: number }) {
  return rows > 0 && <tr aria-hidden style={{ height: rows * SKILL_ROW_HEIGHT }} />;
}
