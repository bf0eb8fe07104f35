/*
 * Draws the header above a settings section and lets the section change it from further down the
 * tree. The provider holds the shared state: the override of title and back button, and the DOM
 * element for actions. The header registers that element through a ref, and sections send their
 * buttons into it through a portal. Both the header and the sections must therefore be inside the
 * same provider, which drops the override whenever the active section changes.
 */
import { ArrowLeft } from 'lucide-react';
import { createContext, type ReactNode, useContext, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import type { SettingsSectionId } from '#page/foundation/settings-request.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  PAGE_HEADER_CLASS,
  PAGE_HEADER_ROW_CLASS,
  PAGE_TITLE_CLASS,
} from '#page/kit/components/collection-toolbar.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { useFocusedHeading } from '#page/kit/use-focused-heading.ts';
import { findSettingsNavItem } from './navigation.ts';

/** Replaces parts of a section's header while the section shows one of its details. */
export interface SettingsHeaderOverride {
  /** In place of the section's name. */
  title?: ReactNode;
  /** Adds a back button. */
  onBack?: () => void;
}

interface SettingsHeader {
  activeSection: SettingsSectionId;
  headerOverride: SettingsHeaderOverride | null;
  /** Null restores the section's own header. */
  setHeaderOverride: (override: SettingsHeaderOverride | null) => void;
  /** Holds the section's actions; null until the header is there. */
  headerActionsElement: HTMLElement | null;
  setHeaderActionsElement: (element: HTMLElement | null) => void;
}

/**
 * Null stands for a missing provider, which `useSettingsHeader` turns into an error.
 */
const HeaderContext = createContext<SettingsHeader | null>(null);

export function useSettingsHeader(): SettingsHeader {
  const header = useContext(HeaderContext);
  if (!header) throw new Error('useSettingsHeader must be used inside SettingsHeaderProvider');
  return header;
}

interface SettingsHeaderProviderProps {
  activeSection: SettingsSectionId;
  children?: ReactNode;
}

export function SettingsHeaderProvider({ activeSection, children }: SettingsHeaderProviderProps) {
  // The section of the previous render, kept only to notice that the prop has changed.
  const [section, setSection] = useState(activeSection);
  const [headerOverride, setHeaderOverride] = useState<SettingsHeaderOverride | null>(null);
  // State rather than a ref, because the actions must render again once the element exists.
  const [headerActionsElement, setHeaderActionsElement] = useState<HTMLElement | null>(null);
  // While rendering, so that no frame shows the previous section's title.
  if (section !== activeSection) {
    // Setting state here makes React repeat this render before it goes on to the children. Storing
    // the new section ends the repetition: going from 'models' to 'memory', the second pass finds
    // both equal and the override already null.
    setSection(activeSection);
    setHeaderOverride(null);
  }
  return (
    <HeaderContext
      value={{
        activeSection,
        headerOverride,
        setHeaderOverride,
        headerActionsElement,
        setHeaderActionsElement,
      }}
    >
      {children}
    </HeaderContext>
  );
}

/** Shows a section's actions in the header. */
export function SettingsHeaderActions({ children }: { children?: ReactNode }) {
  // On the first render the element is still null, as React sets refs only after the commit. The
  // ref then updates the provider's state, and this component renders again with a place for its
  // actions.
  const { activeSection, headerActionsElement } = useSettingsHeader();
  // A section that is still leaving must not fill the next one's header.
  const [ownSection] = useState(activeSection);
  if (!headerActionsElement || activeSection !== ownSection) return null;
  // The children stay in the section's React tree, so its context and state still reach them,
  // although their DOM nodes are in the header.
  return createPortal(children, headerActionsElement);
}

/**
 * An override without a title, or with an empty one, falls back to the section's name from the
 * navigation, so a section can add just a back button.
 */
export function SettingsSectionHeader({ activeSection }: { activeSection: SettingsSectionId }) {
  const { t } = useTranslation();
  const { headerOverride, setHeaderActionsElement } = useSettingsHeader();
  // The heading has `tabIndex` -1, so code can focus it while the Tab key passes it by.
  const heading = useFocusedHeading();
  const onBack = headerOverride?.onBack;

  return (
    <RowHeader inset="none" className={PAGE_HEADER_ROW_CLASS}>
      <div className={joinClassNames(PAGE_HEADER_CLASS, 'flex items-center gap-ds-6')}>
        {onBack && (
          <IconButton size="sm" label={t('layout.back')} onClick={onBack}>
            <ArrowLeft aria-hidden className="rtl:-scale-x-100" />
          </IconButton>
        )}
        <h1
          ref={heading}
          tabIndex={-1}
          dir="auto"
          className={joinClassNames(PAGE_TITLE_CLASS, onBack && 'max-w-[208px]')}
        >
          {headerOverride?.title || t(findSettingsNavItem(activeSection).labelKey)}
        </h1>
        <div
          ref={setHeaderActionsElement}
          className="ms-auto flex shrink-0 items-center gap-ds-8 empty:hidden"
        />
      </div>
    </RowHeader>
  );
}
