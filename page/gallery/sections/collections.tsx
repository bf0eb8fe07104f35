/*
 * Shows the toolbar, the breadcrumb and the back row of a collection page with fixed content. The
 * count is a plain number and does not come from a list, and the search field is not connected to
 * anything.
 */
import { Plus } from 'lucide-react';
import { Breadcrumb } from '#page/kit/components/breadcrumb.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { CollectionToolbar } from '#page/kit/components/collection-toolbar.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SidebarBackRow } from '#page/kit/components/sidebar-back-row.tsx';

/**
 * Makes the first two breadcrumb segments and the back row clickable without leading anywhere. The
 * last segment gets no handler, as the place where the user already is.
 */
const nothing = () => {};

export default function Collections() {
  return (
    <>
      <CollectionToolbar
        title="Skills"
        count={12}
        width="wide"
        search={<SearchInput placeholder="Search" />}
      >
        <Button size="sm">Add skill</Button>
      </CollectionToolbar>
      <Breadcrumb
        ariaLabel="Breadcrumb"
        segments={[
          { label: 'Home', onClick: nothing },
          { label: 'Skills', onClick: nothing },
          { label: 'Meeting notes' },
        ]}
      />
      <div className="w-64">
        <SidebarBackRow
          onBack={nothing}
          action={
            <TooltipButton label="Add skill">
              <Plus aria-hidden />
            </TooltipButton>
          }
        />
      </div>
    </>
  );
}
