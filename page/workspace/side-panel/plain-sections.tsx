/*
 * Renders the panel's sections for progress, environments and resources, which differ in their
 * rows and in what a click does. Clicks in the first two leave a request in the page tab store to
 * scroll to the task's turn, and a resource opens its address. The progress section starts open,
 * the other two closed.
 */
import { ExternalLink, Globe, Server, SquareTerminal } from 'lucide-react';
import { memo, use } from 'react';
import { useTranslation } from 'react-i18next';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { MarkdownContext } from '#page/kit/markdown/surroundings.ts';
import {
  countCurrent,
  type SessionEnvironment,
  type SessionProgressItem,
  type SessionResource,
} from '../run-reader/index.ts';
import { PanelList, PanelRow, PanelSection } from './panel-section.tsx';
import { ProgressMark } from './progress-mark.tsx';

interface ProgressProps {
  projectId: string;
  items: SessionProgressItem[];
}

export const ProgressSection = memo(function ProgressSection(props: ProgressProps) {
  const { projectId, items } = props;
  const { t } = useTranslation();
  // The s flag lets the dot match line breaks too, so the label keeps just the first line: "Plan",
  // "one" and "two" on three lines become "Plan". The list itself gets the whole text. Failed
  // tasks are struck through like completed ones, and the status goes to the mark as well.
  return (
    <PanelSection title={t('layout.workforce-progress')} count={countCurrent(items)}>
      <PanelList items={items} order="source" textOf={({ task }) => task.content}>
        {({ task, taskId }) => (
          <PanelRow
            leading={<ProgressMark status={task.status} />}
            // Agents may be told more below it.
            label={task.content.replace(/\n.*/s, '')}
            isDone={task.status === 'completed' || task.status === 'failed'}
            onClick={() => {
              // One request scrolls to the turn, the other asks for the focus on the task's box;
              // both need the project and the task.
              getPageTabStore().setScrollToTurnRequest({ projectId, taskId });
              getPageTabStore().requestTaskBoxFocus(projectId, taskId);
            }}
          />
        )}
      </PanelList>
    </PanelSection>
  );
});

/**
 * Keyed by the label that an item carries. A label without an entry here would throw as soon as
 * its name is read.
 */
const ENVIRONMENTS = {
  Terminal: { icon: SquareTerminal, name: 'layout.preview-kind-terminal' },
  Browser: { icon: Globe, name: 'layout.preview-kind-browser' },
  'Remote environment': { icon: Server, name: 'layout.remote-environment' },
} as const;

interface EnvironmentsProps {
  projectId: string;
  items: SessionEnvironment[];
}

/**
 * An item's label is a key and is never shown itself: "Terminal" leads to a translation key, and
 * the translated name serves both the row and the list.
 */
export const EnvironmentsSection = memo(function EnvironmentsSection(props: EnvironmentsProps) {
  const { projectId, items } = props;
  const { t } = useTranslation();
  return (
    <PanelSection
      title={t('layout.session-panel-environments')}
      count={countCurrent(items)}
      isOpenByDefault={false}
    >
      <PanelList items={items} textOf={({ label }) => t(ENVIRONMENTS[label].name)}>
        {({ label, taskId }) => (
          <PanelRow
            leading={<IconGlyph icon={ENVIRONMENTS[label].icon} />}
            label={t(ENVIRONMENTS[label].name)}
            onClick={() => getPageTabStore().setScrollToTurnRequest({ projectId, taskId })}
          />
        )}
      </PanelList>
    </PanelSection>
  );
});

export const ResourcesSection = memo(function ResourcesSection({
  items,
}: {
  items: SessionResource[];
}) {
  const { t } = useTranslation();
  // Comes from the nearest provider above, so the surroundings of the panel decide how an address
  // is opened.
  const { openAddress } = use(MarkdownContext);
  return (
    <PanelSection
      title={t('layout.session-panel-resources')}
      count={countCurrent(items)}
      isOpenByDefault={false}
    >
      <PanelList items={items} textOf={({ label }) => label}>
        {({ label, url }) => (
          <PanelRow
            leading={<IconGlyph icon={Globe} />}
            label={label}
            trailing={<IconGlyph icon={ExternalLink} className="text-ds-ink-subtle-default" />}
            onClick={() => openAddress(url)}
          />
        )}
      </PanelList>
    </PanelSection>
  );
});
