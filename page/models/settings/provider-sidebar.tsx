/*
 * Draws the settings navigation: the cloud entry, then foldable groups of catalogue entries. What
 * is set up comes in through props, while the open panel is read from and written to the store of
 * ModelSettingsContext, so the sidebar must be rendered inside that context. A click on an entry
 * calls openPanel, and each group and entry follows activePanel through its own subscription.
 * Whether a group is folded is local state and is lost when the group unmounts.
 */
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ModelProvider } from '#api/cloud.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { LOCAL_MODEL_PLATFORMS } from '../catalogue/local-platforms.ts';
import { CLOUD_MODEL_PROVIDERS, isSubscription } from '../catalogue/providers.ts';
import { CategoryIcon } from '../category-icon.tsx';
import { ProviderLogo } from '../provider-logo.tsx';
import { findProvider } from '../provider-records.ts';
import { StatusDot } from '../status-dot.tsx';
import { useModelSettings } from './model-settings.ts';

interface Props {
  providers: readonly ModelProvider[];
  isSubscribed: boolean;
}

/**
 * The two lists split the catalogue by one test, so an entry is in exactly one of them. They are
 * computed once, when the module loads.
 */
const SUBSCRIPTIONS = CLOUD_MODEL_PROVIDERS.filter(isSubscription);
const KEY_PROVIDERS = CLOUD_MODEL_PROVIDERS.filter((entry) => !isSubscription(entry));

/** Lists all providers, and marks those that are set up. */
export function ProviderSidebar({ providers, isSubscribed }: Props) {
  const { t } = useTranslation();
  // A stored record is enough to count as set up here. Subscription entries don't use this test:
  // they all share the isSubscribed prop.
  const isSetUp = (id: string) => findProvider(providers, id) !== undefined;
  return (
    <nav aria-label={t('setting.models-configuration')} className="flex flex-col gap-ds-16">
      <div className="flex flex-col gap-1">
        <Heading>{t('setting.quelix-cloud')}</Heading>
        <ul>
          <ProviderNavEntry
            id="cloud"
            label={t('setting.quelix-cloud')}
            logo={<CategoryIcon category="cloud" />}
          />
        </ul>
      </div>
      <div className="flex flex-col gap-1">
        <Heading>{t('setting.custom-model')}</Heading>
        {SUBSCRIPTIONS.length > 0 && (
          <Group
            isInner
            label={t('setting.subscription')}
            entries={SUBSCRIPTIONS}
            isSetUp={() => isSubscribed}
          />
        )}
        <Group isInner label={t('setting.byok')} entries={KEY_PROVIDERS} isSetUp={isSetUp} />
      </div>
      <Group label={t('setting.local-model')} entries={LOCAL_MODEL_PLATFORMS} isSetUp={isSetUp} />
    </nav>
  );
}

const HEADING_CLASS = 'px-ds-8 font-semibold text-ds-ink-muted-default text-ds-text-meta';

function Heading({ children }: { children: ReactNode }) {
  return <h3 className={joinClassNames(HEADING_CLASS, 'pt-1')}>{children}</h3>;
}

interface GroupProps {
  label: string;
  /** For a group below a heading. */
  isInner?: boolean;
  entries: readonly { id: string; name: string }[];
  isSetUp: (id: string) => boolean;
}

function Group({ label, isInner = false, entries, isSetUp }: GroupProps) {
  const [isOpen, setIsOpen] = useState(true);
  // Selects an id or undefined rather than the whole state, so this subscription redraws the group
  // only when the open entry changes within it, enters it or leaves it. The "cloud" panel gives
  // undefined unless the group has an entry with that id.
  const active = useModelSettings(
    ({ activePanel }) => entries.find(({ id }) => id === activePanel)?.id,
  );
  // The active entry as of the last render, kept as state so that a change can be noticed while
  // rendering. React then renders again at once, before the children, so the group isn't first
  // painted folded. Storing the new value is what ends the repetition: without it the condition
  // would stay true and React would stop with an error.
  const [lastActive, setLastActive] = useState(active);
  if (active !== lastActive) {
    setLastActive(active);
    // The menu above can lead to an entry of a folded group.
    if (active) setIsOpen(true);
  }
  return (
    <div className="flex flex-col gap-0.5">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className={joinClassNames(
          'flex h-control-sm cursor-pointer items-center justify-between rounded-menu-row text-start',
          HEADING_CLASS,
          isInner && 'font-normal text-ds-ink-subtle-default',
          FOCUS_RING_CLASS,
        )}
      >
        {label}
        <ChevronDown
          aria-hidden
          className={joinClassNames(
            'size-icon-xs transition-[rotate] duration-160 motion-reduce:transition-none',
            !isOpen && '-rotate-90 rtl:rotate-90',
          )}
        />
      </button>
      {isOpen && (
        <ul className="flex flex-col gap-0.5 transition-opacity duration-160 starting:opacity-0">
          {entries.map(({ id, name }) => (
            <ProviderNavEntry key={id} id={id} label={name} isSetUp={isSetUp(id)} />
          ))}
        </ul>
      )}
    </div>
  );
}

interface ProviderNavEntryProps {
  id: string;
  label: string;
  logo?: ReactNode;
  isSetUp?: boolean;
}

function ProviderNavEntry({ id, label, logo, isSetUp = false }: ProviderNavEntryProps) {
  const { t } = useTranslation();
  // Compares inside the selector, so that a change of panel redraws through this subscription only
  // the entry that was left and the one that was opened.
  const isActive = useModelSettings(({ activePanel }) => activePanel === id);
  const open = useModelSettings((state) => state.openPanel);
  return (
    <li>
      <button
        type="button"
        aria-current={isActive || undefined}
        onClick={() => open(id)}
        className={joinClassNames(
          'flex h-control-md w-full min-w-0 cursor-pointer items-center gap-ds-8 rounded-menu-row px-ds-8 text-start text-ds-text-base transition-colors',
          isActive
            ? 'bg-ds-neutral-subtle-default font-medium'
            : 'hover:bg-ds-neutral-default-hover',
          FOCUS_RING_CLASS,
        )}
      >
        {logo ?? <ProviderLogo entryId={id} />}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        {isSetUp && (
          <>
            <StatusDot isOn />
            <span className="sr-only">{t('setting.configured')}</span>
          </>
        )}
      </button>
    </li>
  );
}
