/*
 * Lets the user pick a worker's tools from a searchable list and shows the chosen ones as badges.
 * The choice belongs to the parent: `tools` comes in, and each tick or removal sends a complete
 * new list through `onChange`. What can be picked, and the install actions, come from
 * `useAvailableTools`. The only state here is the search text, which is typed among the badges but
 * filters the lists below them.
 */
import { X } from 'lucide-react';
import { type ReactNode, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SelectedTool } from '#page/foundation/account/workers.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { Checkbox } from '#page/kit/components/checkbox.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { InfoHint } from '#page/kit/components/info-hint.tsx';
import type { AvailableTools } from './available-tools.ts';
import {
  displayName,
  hasTool,
  integrationTool,
  serverTool,
  withoutTool,
  withTool,
} from './tool-selection.ts';

interface Props {
  tools: SelectedTool[];
  /**
   * Gets the whole new list, not just the tool that changed.
   */
  onChange(tools: SelectedTool[]): void;
  available: AvailableTools;
  /** The user goes to the settings. */
  onLeave(): void;
}

/** The tools of a worker: integrations that are set up, and the user's own servers. */
export function ToolSelect({ tools, onChange, available, onLeave }: Props) {
  const { t } = useTranslation();
  const [search, setSearch] = useState('');
  const { integrations, servers, installed, uninstall, install } = available;
  // Shared by the rows and the badges' remove buttons, so both change the list in the same way.
  const toggle = (tool: SelectedTool, isOn: boolean) =>
    onChange(isOn ? withTool(tools, tool) : withoutTool(tools, tool));

  // The search narrows only what is offered. Chosen tools keep their badges even when their rows
  // are filtered out.
  const shownIntegrations = integrations.filter(({ key, name, desc }) =>
    matchesSearch(search, key, name, desc),
  );
  // A server may have no description.
  const shownServers = servers.filter(({ mcp_name, mcp_desc, mcp_key }) =>
    matchesSearch(search, mcp_name, mcp_desc ?? '', mcp_key),
  );
  return (
    <div className="flex flex-col gap-ds-8">
      <div className="flex items-center gap-1 font-bold text-ds-text-meta">
        {t('workforce.agent-tool')}
        <InfoHint text={t('workforce.agent-tool-tooltip')} />
      </div>
      <ChosenTools
        tools={tools}
        search={search}
        onSearch={setSearch}
        onRemove={(one) => toggle(one, false)}
      />
      <section
        aria-label={t('workforce.agent-tool')}
        className="h-[260px] overflow-y-auto rounded-field border border-ds-hairline-subtle-default p-ds-8"
      >
        {shownIntegrations.length > 0 && (
          <ToolGroup title={t('setting.mcp-sidebar-built-in')}>
            {shownIntegrations.map((connector) => {
              // Brings the connector into the form that is stored in `tools`, so that `hasTool`
              // can compare them.
              const tool = integrationTool(connector);
              // A connector that needs no values can be used without being installed, and gets no
              // button. One with two `env_vars` has a disabled checkbox and an install button
              // until it is installed.
              const isUsable = installed[connector.key] || connector.env_vars.length === 0;
              // The tick follows `tools`, not `installed`. A chosen integration that is no longer
              // installed shows as ticked but disabled, and can still be removed by its badge.
              return (
                <ToolRow
                  key={connector.key}
                  name={connector.name}
                  isChosen={hasTool(tools, tool)}
                  onToggle={isUsable ? (isOn) => toggle(tool, isOn) : undefined}
                >
                  {connector.env_vars.length > 0 && (
                    <Button
                      size="xs"
                      variant="outline"
                      onClick={() =>
                        installed[connector.key] ? uninstall(connector) : install(connector)
                      }
                    >
                      {t(installed[connector.key] ? 'layout.uninstall' : 'layout.install')}
                    </Button>
                  )}
                </ToolRow>
              );
            })}
          </ToolGroup>
        )}
        {shownServers.length > 0 && (
          <ToolGroup title={t('setting.your-own-mcps')}>
            {shownServers.map((server) => {
              // The hook has already left out servers that are not enabled, so these rows can
              // always be toggled.
              const tool = serverTool(server);
              return (
                <ToolRow
                  key={server.id}
                  name={tool.name}
                  isChosen={hasTool(tools, tool)}
                  onToggle={(isOn) => toggle(tool, isOn)}
                />
              );
            })}
          </ToolGroup>
        )}
        {shownIntegrations.length + shownServers.length === 0 && (
          <div className="flex h-full flex-col items-center justify-center gap-ds-8 text-ds-ink-muted-default text-ds-text-base">
            {t('dashboard.no-results')}
            <Button
              size="sm"
              variant="ghost"
              onClick={() => {
                // The parent hears of it before the settings are asked to open.
                onLeave();
                openSettingsSection('connectors');
              }}
            >
              {t('chat.input-attach-manage-connectors')}
            </Button>
          </div>
        )}
      </section>
    </div>
  );
}

interface ChosenProps {
  tools: SelectedTool[];
  search: string;
  onSearch(text: string): void;
  onRemove(tool: SelectedTool): void;
}

/**
 * The badge key joins `isLocal` and `key`, because an integration and a server may have the same
 * key. The placeholder shows only while no tool is chosen, as the badges take its place.
 */
function ChosenTools({ tools, search, onSearch, onRemove }: ChosenProps) {
  const { t } = useTranslation();
  // Takes the focus after a removal. The label doesn't do that by itself, because a click on a
  // button inside it doesn't count as a click on the label.
  const field = useRef<HTMLInputElement>(null);
  return (
    // Clicks between the tools focus the field.
    <label className="flex max-h-[120px] cursor-text flex-wrap items-center gap-1.5 overflow-y-auto rounded-field border border-ds-hairline-default-default bg-ds-neutral-default-default p-ds-8 focus-within:ring-1 focus-within:ring-ds-ring-focus">
      {tools.map((tool) => (
        <Badge key={`${tool.isLocal} ${tool.key}`} variant="secondary" size="sm">
          {displayName(tool)}
          <button
            type="button"
            aria-label={t('chat.remove-context-item', { value: displayName(tool) })}
            onClick={() => {
              onRemove(tool);
              // The button goes with the tool.
              field.current?.focus();
            }}
            className={joinClassNames('cursor-pointer rounded-full', FOCUS_RING_CLASS)}
          >
            <X aria-hidden className="size-icon-xs" />
          </button>
        </Badge>
      ))}
      <input
        ref={field}
        dir="auto"
        aria-label={t('workforce.agent-tool')}
        placeholder={tools.length === 0 ? t('setting.search-mcp') : undefined}
        value={search}
        onChange={({ target }) => onSearch(target.value)}
        className="min-w-20 flex-1 bg-transparent text-ds-text-base outline-none placeholder:text-ds-ink-muted-default"
      />
    </label>
  );
}

/**
 * Has no empty state: `ToolSelect` leaves out a group without rows, so a heading never stands
 * alone.
 */
function ToolGroup({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="mb-ds-8">
      <h4 className="px-ds-8 py-1 text-ds-ink-muted-default text-ds-text-meta">{title}</h4>
      {children}
    </div>
  );
}

interface RowProps {
  name: string;
  isChosen: boolean;
  /** Missing while the tool can't be used. */
  onToggle?: (isOn: boolean) => void;
  /**
   * Rendered after the label, not inside it, so that a click on the install button can't toggle
   * the checkbox.
   */
  children?: ReactNode;
}

/**
 * Without `onToggle` the checkbox is disabled and the label loses its pointer cursor, but the
 * children still work: that is how an integration can be installed from a row that can't be ticked
 * yet. Any state of the checkbox other than true is passed on as false.
 */
function ToolRow({ name, isChosen, onToggle, children }: RowProps) {
  // Ties the label to its checkbox. Rows need an id each, or a click on one name could toggle
  // another row.
  const id = useId();
  return (
    <div className="flex min-h-control-lg items-center gap-ds-8 rounded-menu-row px-ds-8 hover:bg-ds-neutral-default-hover">
      <label
        htmlFor={id}
        className={joinClassNames(
          'flex min-w-0 flex-1 items-center gap-ds-8 py-1.5 text-ds-text-base',
          onToggle && 'cursor-pointer',
        )}
      >
        <Checkbox
          id={id}
          checked={isChosen}
          disabled={!onToggle}
          onCheckedChange={(isOn) => onToggle?.(isOn === true)}
        />
        <span dir="auto" className="truncate first-letter:uppercase">
          {name}
        </span>
      </label>
      {children}
    </div>
  );
}
