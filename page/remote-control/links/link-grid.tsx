/*
 * Shows the active remote-control links as cards, from which a user copies or revokes a link. The
 * cards and the log inside them read from useLinkStore, so a change to that store redraws them
 * without state being passed around. Revoking runs through revokeLink, which asks the cloud first
 * and then calls removeLink; the outcome reaches the user as a toast. The only state a card keeps
 * itself is whether its revocation is still running.
 */
import { Link2, LoaderCircle } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isLoopbackHost } from '#api/loopback.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { formatUtcTime } from '#page/foundation/texts/timestamps.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Card } from '#page/kit/components/card.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { copyText } from '#page/kit/copying.ts';
import { useListFocus } from '#page/kit/use-list-focus.ts';
import { revokeRemoteControlSession } from '../sessions-api.ts';
import {
  type ActiveLink,
  type RemoteControlLogEntry,
  removeLink,
  useLinkStore,
} from './active-links.ts';

/** One card for each link that hasn't ended. */
export function LinkGrid() {
  const links = useLinkStore((state) => state.activeRemoteControlSessions);
  const grid = useRef<HTMLDivElement>(null);
  const { setFocusedId } = useListFocus(grid, links, ({ sessionId }) => sessionId);
  return (
    <div
      ref={grid}
      className={joinClassNames(
        'grid min-h-0 flex-1 auto-rows-[minmax(220px,1fr)] gap-4 lg:overflow-y-auto',
        links.length > 2 && 'md:grid-cols-2',
        // A single card leaves the lower half free.
        links.length === 1 && 'lg:grid-rows-2',
      )}
    >
      {links.map((link) => (
        <LinkCard key={link.sessionId} link={link} onFocus={() => setFocusedId(link.sessionId)} />
      ))}
    </div>
  );
}

/**
 * The link's url must be absolute, because new URL throws on a bare path and would break the
 * rendering of the card. Focus on a button inside also reaches onFocus, as React's focus events
 * bubble.
 */
function LinkCard({ link, onFocus }: { link: ActiveLink; onFocus: () => void }) {
  const { t } = useTranslation();
  const [isRevoking, setIsRevoking] = useState(false);
  const title = spaceDisplayName(link.title, t);
  // The result of copyText picks the toast, so a copy that it reports as failed isn't shown as
  // done.
  const copy = async () => {
    if (await copyText(link.url)) toast.success(t('layout.dispatch-link-copied'));
    else toast.error(t('layout.dispatch-copy-failed'));
  };
  // revokeLink turns its own errors into toasts, so finally is enough here: it frees the button
  // after a failure, and the user can try again.
  const revoke = () => {
    setIsRevoking(true);
    void revokeLink(link).finally(() => setIsRevoking(false));
  };
  return (
    <Card
      role="group"
      aria-label={title}
      data-item={link.sessionId}
      onFocus={onFocus}
      className="flex min-h-0 flex-col"
    >
      <div className="flex flex-wrap items-center gap-2 p-3">
        <Link2 aria-hidden className="size-icon-md shrink-0 text-ds-ink-muted-default" />
        <div className="min-w-24 flex-1">
          <p dir="auto" className="truncate font-semibold text-ds-text-body-large">
            {title}
          </p>
          {isLoopbackHost(new URL(link.url).host) && (
            <p className="text-ds-ink-muted-default text-ds-text-meta">
              {t('layout.remote-control-link-for-this-computer')}
            </p>
          )}
        </div>
        <Button size="sm" variant="secondary" onClick={copy}>
          {t('layout.dispatch-copy-link')}
        </Button>
        <Button size="sm" variant="secondary" tone="error" isBusy={isRevoking} onClick={revoke}>
          {isRevoking && <LoaderCircle aria-hidden className="animate-spin" />}
          {t('layout.dispatch-revoke-link')}
        </Button>
      </div>
      <ActivityLog />
    </Card>
  );
}

async function revokeLink(link: ActiveLink): Promise<void> {
  try {
    // Without this check headersFor would leave the header out, and the request would go to the
    // cloud without a token.
    if (!link.linkToken) throw new Error(translate('layout.remote-control-link-token-missing'));
    await revokeRemoteControlSession(link);
    // Runs only after the cloud has agreed, so a link that couldn't be revoked keeps its card. A
    // link that has already ended gets here as well, since revokeRemoteControlSession accepts 404
    // and 410.
    removeLink(link, 'stopped');
    toast.success(translate('layout.remote-control-link-revoked'));
  } catch (error) {
    toast.error(reasonOf(error, translate('layout.remote-control-link-revoke-failed')));
  }
}

/**
 * Record demands an entry for each status, so a status added to the log type fails type checking
 * until it has a class.
 */
const STATUS_CLASSES: Record<RemoteControlLogEntry['status'], string> = {
  created: 'text-ds-success-text',
  stopped: 'text-ds-error-text',
  expired: 'text-ds-ink-muted-default',
};

/** What happened to all links, the newest first. */
function ActivityLog() {
  const { t } = useTranslation();
  // There is no filter by link, so each card shows the same entries. toReversed below returns a
  // copy; reversing in place would change the store's own array.
  const logs = useLinkStore((state) => state.remoteControlLogs);
  return (
    <div className="min-h-0 flex-1 overflow-y-auto border-ds-hairline-subtle-default border-t border-solid p-3">
      {logs.length === 0 && (
        <p className="text-ds-ink-muted-default">{t('layout.dispatch-no-logs')}</p>
      )}
      <ol className="flex flex-col gap-1">
        {logs.toReversed().map(({ id, time, name, status }) => (
          <li key={id} className="flex items-baseline gap-3 text-ds-text-meta">
            <time dateTime={time} className="text-ds-ink-muted-default tabular-nums">
              {formatUtcTime(time)}
            </time>
            <span dir="auto" className="min-w-0 flex-1 truncate">
              {spaceDisplayName(name, t)}
            </span>
            <span className={STATUS_CLASSES[status]}>
              {t(`layout.dispatch-log-status-${status}`)}
            </span>
          </li>
        ))}
      </ol>
    </div>
  );
}
