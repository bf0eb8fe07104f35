import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { TooltipButton } from './icon-button.tsx';
import { Placeholder } from './placeholder.tsx';
import { SearchInput } from './search-input.tsx';
import { SidebarPanel, SidebarScrollArea } from './sidebar.tsx';
import { SidebarBackRow } from './sidebar-back-row.tsx';

interface DetailSidebarProps {
  label: string;
  onBack: () => void;
  addLabel: string;
  isAddDisabled?: boolean;
  onAdd: () => void;
  search: string;
  searchLabel: string;
  onSearch: (text: string) => void;
  /** For screen readers, what the list is there for. */
  listLabel: string;
  /** Shown in place of an empty list. */
  emptyText?: string;
  /** Placeholders stand for the list. */
  isLoading?: boolean;
  children: ReactNode;
}

/** The sidebar beside the details of one entry: lists them all, with a search and a button to add one. */
export function DetailSidebar({
  label,
  onBack,
  addLabel,
  isAddDisabled,
  onAdd,
  search,
  searchLabel,
  onSearch,
  listLabel,
  emptyText,
  isLoading = false,
  children,
}: DetailSidebarProps) {
  return (
    <SidebarPanel ariaLabel={label}>
      <SidebarBackRow
        onBack={onBack}
        action={
          <TooltipButton
            label={addLabel}
            tooltip={{ variant: 'instant', side: 'bottom' }}
            variant="primary"
            size="xs"
            buttonRadius="full"
            disabled={isAddDisabled}
            onClick={onAdd}
          >
            <Plus aria-hidden />
          </TooltipButton>
        }
      />
      <div className="px-ds-8 py-ds-8">
        <SearchInput
          color="subtle-default"
          value={search}
          onChange={({ target }) => onSearch(target.value)}
          placeholder={searchLabel}
          clearOnEscape
        />
      </div>
      <SidebarScrollArea role="navigation" ariaLabel={listLabel}>
        {emptyText && (
          <p role="status" className="px-3 py-ds-8 text-ds-ink-muted-default text-ds-text-base">
            {emptyText}
          </p>
        )}
        {isLoading ? <PlaceholderRows /> : children}
      </SidebarScrollArea>
    </SidebarPanel>
  );
}

function PlaceholderRows() {
  return Array.from({ length: 5 }, (_, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: all are alike.
    <div key={index} className="h-9 shrink-0 pb-1">
      <Placeholder className="h-full rounded-[12px] bg-ds-neutral-subtle-default" />
    </div>
  ));
}
