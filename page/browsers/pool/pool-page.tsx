/*
 * Renders the settings section for the pool of connected browsers: buttons that launch or connect
 * one, the list with its count, and the dialogs for connecting and removing. Data and operations
 * come from a single useBrowserPool call, whose result is handed down to BrowserList. Removal
 * takes two steps: a row only puts its browser into the removed state, and the confirmation dialog
 * then calls pool.remove. A query of browserAction=launch starts a launch without a click.
 */
import { Globe, Link, Plus } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSearchParams } from 'react-router';
import type { PoolBrowser } from '#api/backend.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSectionLoading,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { useRemoveParameter } from '#page/kit/use-remove-parameter.ts';
import { EntryList } from '../entry-list.tsx';
import { ConnectDialog } from './connect-dialog.tsx';
import { useBrowserPool } from './use-browser-pool.ts';

export default function BrowserPoolSettingsPage() {
  const { t } = useTranslation();
  const pool = useBrowserPool();
  const { browsers, isLoading, isClosingAll } = pool;
  const [isConnecting, setIsConnecting] = useState(false);
  // The browser whose removal awaits confirmation; null keeps the dialog closed. The whole entry
  // is held because the dialog needs its name and port, and picks "disconnect" or "remove" as its
  // wording by staysOpen.
  const [removed, setRemoved] = useState<PoolBrowser | null>(null);
  // An empty name falls back too, because || is used rather than ??. An unnamed browser on port
  // 9222 gets the translated text with 9222 in it.
  const nameOf = ({ name, port }: PoolBrowser) => name || t('layout.browser-name', { port });
  useLaunchOnRequest(pool.launch);

  return (
    <SettingsSectionPage>
      <SettingsRowGroup>
        <SettingsRow
          title={t('layout.browser')}
          description={t('layout.cdp-browser-pool-description')}
          action={
            <div className="flex flex-wrap justify-end gap-ds-8">
              <Button isBusy={pool.isLaunching} onClick={() => void pool.launch()}>
                <Plus aria-hidden />
                {t('layout.open-new-browser')}
              </Button>
              <Button variant="outline" onClick={() => setIsConnecting(true)}>
                <Link aria-hidden />
                {t('layout.connect-existing-browser')}
              </Button>
            </div>
          }
        />
        <SettingsRow
          title={
            <span className="flex items-center gap-ds-8">
              {t('layout.browser-pool')}
              {!isLoading && !pool.loadError && (
                <Badge variant="secondary" size="xs">
                  {browsers.length}
                </Badge>
              )}
            </span>
          }
          description={t('layout.browser-pool-description')}
          action={
            <Button
              variant="ghost"
              size="sm"
              disabled={isLoading || browsers.length === 0}
              isBusy={isClosingAll}
              onClick={() => void pool.closeAll()}
            >
              {t(isClosingAll ? 'layout.closing' : 'layout.close-all')}
            </Button>
          }
        >
          <BrowserList pool={pool} nameOf={nameOf} onRemove={setRemoved} />
        </SettingsRow>
      </SettingsRowGroup>
      <ConnectDialog
        open={isConnecting}
        onClose={() => setIsConnecting(false)}
        browsers={browsers}
        connect={pool.connect}
      />
      <AlertDialog
        isOpen={removed !== null}
        onClose={() => setRemoved(null)}
        onConfirm={() => removed && void pool.remove(removed)}
        title={t('layout.remove-browser')}
        message={
          removed &&
          t(`layout.${removed.staysOpen ? 'disconnect' : 'remove'}-browser-confirm`, {
            name: nameOf(removed),
            port: removed.port,
          })
        }
        confirmText={t('layout.remove')}
        confirmVariant="primary"
        confirmTone="error"
      />
    </SettingsSectionPage>
  );
}

interface BrowserListProps {
  pool: ReturnType<typeof useBrowserPool>;
  nameOf: (browser: PoolBrowser) => string;
  onRemove: (browser: PoolBrowser) => void;
}

/**
 * Chooses one of four views, and their order matters. Until the first answer arrives browsers is
 * an empty array, so without the loading check in front a pool that is still loading would be
 * shown as an empty one.
 */
function BrowserList({ pool, nameOf, onRemove }: BrowserListProps) {
  const { t } = useTranslation();
  const { browsers, isLoading, loadError, removingId } = pool;
  if (isLoading) {
    return <SettingsSectionLoading label={t('layout.loading-browser-connections')} rows={2} />;
  }
  // The hook sets loadError only while it has no browsers to show, so a failed refresh leaves a
  // filled list on screen.
  if (loadError) return <LoadFailure text={loadError} onRetry={pool.reload} />;
  if (browsers.length === 0) {
    return (
      <EmptyState
        icon={Globe}
        title={t('layout.no-browsers-in-pool')}
        hint={t('layout.add-browsers-hint')}
      />
    );
  }
  return (
    <EntryList
      entries={browsers.map((browser) => ({
        id: browser.id,
        leading: (
          <span
            aria-hidden
            className="size-2 shrink-0 rounded-full bg-ds-bg-success-default-default"
          />
        ),
        name: nameOf(browser),
        detail: `${t('layout.port')} ${browser.port}`,
        removeLabel: t('layout.remove-browser'),
        isBeingRemoved: removingId === browser.id,
        // Nothing is removed yet: this hands the browser to the page, which asks for confirmation
        // first.
        onRemove: () => onRemove(browser),
      }))}
    />
  );
}

/** A link can open the section together with a new browser. */
function useLaunchOnRequest(launch: () => Promise<void>): void {
  const [query] = useSearchParams();
  const removeParameter = useRemoveParameter();
  const isAsked = query.get('browserAction') === 'launch';
  // An effect event reads the current launch without making it a dependency. launch is a new
  // function on each render, so as a dependency it would start the effect again on each render for
  // as long as the parameter is there.
  const answer = useEffectEvent(() => {
    // isAsked has to become false again before a later request can run the effect, so the
    // parameter is taken out as the launch begins.
    removeParameter('browserAction', 'launch');
    void launch();
  });
  useEffect(() => {
    if (isAsked) answer();
  }, [isAsked]);
}
