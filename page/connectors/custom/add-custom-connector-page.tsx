/*
 * Shows a form that adds MCP servers, either from a JSON document or from a name and an address.
 * What is typed lives with the parent: the fields read from the draft, and an edit sends a whole
 * new draft up, so this page holds just the busy flag and the last error. Submitting runs the
 * import that fits the type, then announces the result and passes a name on, or shows the reason
 * for the failure above the buttons.
 */
import { Laptop, Server } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { loadSourceCodeEditor } from '#page/files/index.ts';
import { useAppearance } from '#page/foundation/appearance/account-appearance.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { Button } from '#page/kit/components/button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { WebsiteLink } from '../display/website-link.tsx';
import { addRemoteServer, importServers } from './import-servers.ts';

const INTRODUCTION = 'https://modelcontextprotocol.io/introduction';
const EXAMPLE = JSON.stringify(
  {
    mcpServers: {
      'sequential-thinking': {
        command: 'npx',
        args: ['-y', '@modelcontextprotocol/server-sequential-thinking'],
      },
    },
  },
  null,
  2,
);
const ADDRESS_EXAMPLE = 'https://example.com/mcp';

/**
 * Created once, outside the component: a new component type on each render would make React
 * remount the editor and lose the cursor and undo history.
 */
const SourceCodeEditor = shownWhenLoaded(loadSourceCodeEditor);

/** What the user has written so far. */
export interface CustomConnectorDraft {
  /**
   * Undefined until the first edit, which is not the same as an emptied document.
   */
  document?: string;
  name?: string;
  address?: string;
}

interface AddCustomConnectorPageProps {
  customType: 'local' | 'remote';
  draft: CustomConnectorDraft;
  onDraft: (draft: CustomConnectorDraft) => void;
  onBack: () => void;
  /** With the name of the first one. */
  onInstalled: (name: string) => void;
}

/** Adds MCP servers: from the document that describes them, or one by its address. */
export default function AddCustomConnectorPage({
  customType,
  draft,
  onDraft,
  onBack,
  onInstalled,
}: AddCustomConnectorPageProps) {
  const { t } = useTranslation();
  const appearance = useAppearance((state) => state.appearance);
  // The defaults stand in for undefined alone. An untouched document is the example, and
  // submitting it installs that example; a document that the user has cleared is '' and stays
  // empty.
  const { document = EXAMPLE, name = '', address = '' } = draft;
  const [isInstalling, setIsInstalling] = useState(false);
  const [error, setError] = useState<string>();

  async function install(): Promise<void> {
    // Enter in a field submits too, so a second submit during an installation has to be stopped
    // here as well as at the button.
    if (isInstalling) return;
    setIsInstalling(true);
    // A failure of the previous attempt would otherwise stay on screen while the new one runs.
    setError(undefined);
    try {
      if (customType === 'remote') {
        const added = await addRemoteServer(name, address);
        // The name comes from the import and not from the field, because the import may tidy it: '
        // far ' is added as 'far'.
        toast.success(t('connectors.installed-toast', { name: added }));
        onInstalled(added);
        // The finally block still runs after this return, so the form is released on this path
        // too.
        return;
      }
      const names = await importServers(document);
      toast.success(t('connectors.custom-installed', { num: names.length }));
      // The fallback satisfies the type of an indexed read; a document without servers is rejected
      // by the import before this point.
      onInstalled(names[0] ?? '');
    } catch (thrown) {
      setError(reasonOf(thrown, t('connectors.install-custom-failed')));
    } finally {
      setIsInstalling(false);
    }
  }

  return (
    <form
      className="flex flex-col gap-ds-16 py-ds-16"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // Nothing awaits the promise, so install has to catch its own failures and turn them into
        // the error notice.
        void install();
      }}
    >
      <Notice tone="warning">{t('connectors.custom-warning')}</Notice>
      {customType === 'local' ? (
        <>
          <p className="flex flex-wrap items-center gap-x-ds-8 text-ds-ink-muted-default text-ds-text-base">
            {t('connectors.local-json-desc')}
            <WebsiteLink address={INTRODUCTION} label={t('connectors.learn-more')} />
          </p>
          <div
            dir="ltr"
            className="h-[300px] overflow-hidden rounded-card border border-ds-hairline-default-default border-solid bg-ds-neutral-default-default focus-within:border-ds-ring-focus"
          >
            <SourceCodeEditor
              initialValue={document}
              onChange={(text) => onDraft({ ...draft, document: text })}
              path="mcp.json"
              appearance={appearance}
              ariaLabel={t('setting.mcp-configuration')}
              readOnly={isInstalling}
            />
          </div>
        </>
      ) : (
        <>
          <Input
            title={t('connectors.connector-name')}
            placeholder={t('connectors.remote-name-placeholder')}
            leadingIcon={<IconGlyph icon={Laptop} />}
            required
            value={name}
            readOnly={isInstalling}
            onChange={(event) => onDraft({ ...draft, name: event.target.value })}
          />
          <Input
            title={t('connectors.remote-url')}
            placeholder={ADDRESS_EXAMPLE}
            note={t('connectors.remote-url-note')}
            leadingIcon={<IconGlyph icon={Server} />}
            required
            inputMode="url"
            value={address}
            readOnly={isInstalling}
            onChange={(event) => onDraft({ ...draft, address: event.target.value })}
          />
        </>
      )}
      {error && <Notice tone="error">{error}</Notice>}
      <div className="flex justify-end gap-ds-8">
        <Button type="button" variant="ghost" onClick={onBack}>
          {t('connectors.cancel')}
        </Button>
        <Button type="submit" isBusy={isInstalling}>
          {t(isInstalling ? 'connectors.installing' : 'connectors.install')}
        </Button>
      </div>
    </form>
  );
}
