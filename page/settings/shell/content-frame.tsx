/*
 * Shows the settings section named by `activeSection`, with a short fade between sections, a
 * spinner while its code loads and a retry message if it fails. The frame decides what scrolls,
 * the motion wrapper is keyed by section so that each change mounts a new one, and the switch
 * inside it turns the id into a component. Those components are kept in a map at module level,
 * which all mounts of the frame share.
 */
import { LoaderCircle } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import { type ComponentType, type RefObject, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { SettingsSectionId } from '#page/foundation/settings-request.ts';
import { getSettingsSectionLoader } from '#page/foundation/settings-sections.ts';
import { PAGE_HEADER_CLASS } from '#page/kit/components/collection-toolbar.tsx';
import { Contained } from '#page/kit/components/contained.tsx';
import { SettingsScrollArea } from '#page/kit/components/settings-layout.tsx';
import { KIT_EASE_OUT, useReducedMotionPreference } from '#page/kit/motion.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { SectionFailure } from './section-failure.tsx';

/** "collection": the section scrolls its own lists. */
type Layout = 'content' | 'collection';

interface SettingsContentFrameProps {
  activeSection: SettingsSectionId;
  layout?: Layout;
}

/** The active section. */
export function SettingsContentFrame({
  activeSection,
  layout = 'content',
}: SettingsContentFrameProps) {
  // Attached to the scroll area in the "content" layout. In "collection" it stays null, and
  // resetting the scroll position does nothing.
  const scrollRef = useRef<HTMLDivElement>(null);
  const section = (
    <AnimatePresence mode="wait" initial={false}>
      <SettingsSectionMotion
        key={activeSection}
        section={activeSection}
        scrollRef={scrollRef}
        layout={layout}
      />
    </AnimatePresence>
  );
  // The two layouts have different parents, so React mounts the section anew when the layout
  // changes. No exit animation runs then, and `initial={false}` skips the entry too.
  if (layout === 'collection') {
    return <div className="flex min-h-0 w-full flex-1 flex-col overflow-hidden">{section}</div>;
  }
  return (
    <SettingsScrollArea scrollRef={scrollRef} contentClassName={PAGE_HEADER_CLASS}>
      {section}
    </SettingsScrollArea>
  );
}

interface SettingsSectionMotionProps {
  section: SettingsSectionId;
  scrollRef: RefObject<HTMLDivElement | null>;
  layout: Layout;
}

function SettingsSectionMotion({ section, scrollRef, layout }: SettingsSectionMotionProps) {
  const isMotionReduced = useReducedMotionPreference();
  // Runs once per section, since the key remounts this component and the ref object stays the
  // same. With mode "wait" that is after the old section has left, so its content doesn't jump
  // while it fades out.
  useLayoutEffect(() => {
    if (scrollRef.current) scrollRef.current.scrollTop = 0;
  }, [scrollRef]);
  return (
    <motion.div
      data-settings-section={section}
      initial={isMotionReduced ? false : { opacity: 0, y: 6 }}
      animate={{ opacity: 1, y: 0 }}
      exit={isMotionReduced ? undefined : { opacity: 0, y: -3 }}
      transition={{ duration: isMotionReduced ? 0 : 0.14, ease: KIT_EASE_OUT }}
      className={
        layout === 'collection'
          ? 'flex min-h-0 w-full flex-1 flex-col'
          : 'flex w-full flex-1 flex-col'
      }
    >
      <Contained fallback={(retry) => <SectionFailure onRetry={retry} />}>
        <SettingsSectionSwitch section={section} />
      </Contained>
    </motion.div>
  );
}

/**
 * A component must keep its identity between renders: a new one each time would make React unmount
 * the section and lose its state.
 */
const shownSections = new Map<SettingsSectionId, ComponentType>();

function SettingsSectionSwitch({ section }: { section: SettingsSectionId }) {
  const load = getSettingsSectionLoader(section);
  // The loader is looked up even for a section in the map, so one without a loader shows nothing.
  if (!load) return null;
  const Section = shownSections.get(section) ?? shownWhenLoaded(load, <SettingsLoadingIndicator />);
  shownSections.set(section, Section);
  return <Section />;
}

function SettingsLoadingIndicator() {
  const { t } = useTranslation();
  return (
    <div
      role="status"
      aria-live="polite"
      className="flex min-h-[320px] w-full flex-1 items-center justify-center"
    >
      <LoaderCircle aria-hidden className="size-icon-xl animate-spin text-ds-ink-muted-default" />
      <span className="sr-only">{t('setting.loading')}</span>
    </div>
  );
}
