/*
 * Draws the header of a remote session and carries out what its buttons ask for. The actions are
 * built as data, which the stop button and the menu share. An action with a question waits in a
 * dialog until it is confirmed, and one without runs at once. Both then take the same path, which
 * ends in a toast for success or failure. One busy flag covers them all, so the menu's items are
 * disabled while an action runs.
 */
import { Ellipsis, Square } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { RemoteControlSession } from '#api/remote-control.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { i18n, translate } from '#page/foundation/texts/translation.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { RemoteSession } from './remote-session.ts';
import { describeRemoteFailure } from './sent-commands.ts';
import { isTaskAtWork } from './work-steps.ts';

/**
 * The label also serves as React key in the menu and as title and confirm button of the dialog, so
 * no two actions may share one.
 */
interface Action {
  label: string;
  /** Asked before it is done. */
  question?: string;
  /** Only enabled while the desktop is online and at work. */
  needsDesktop?: boolean;
  /**
   * Has to reject on failure, since a resolved promise is reported with `done`.
   */
  act(): Promise<void>;
  done: string;
  /**
   * Shown only if the error gives no reason of its own.
   */
  failed: string;
}

interface Props {
  session: RemoteSession;
  record: RemoteControlSession;
}

/** The session's title, whether its desktop is online, and the actions for the session and its link. */
export function SessionHeader({ session, record }: Props) {
  const { t } = useTranslation();
  // The action whose question is open, or null while the dialog is closed.
  const [asked, setAsked] = useState<Action | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const isOnline = record.bridge_status === 'online';
  // The selector returns a boolean, so tasks that change without starting or ending the work don't
  // redraw the header through it.
  const isAtWork = useStore(session.store, ({ tasks }) =>
    tasks.some(({ task }) => isTaskAtWork(task)),
  );
  const isCut = useStore(session.store, (state) => state.isCut);
  const actions = actionsOf(session);
  // Depends on the order in `actionsOf`: the first entry is the one that skips the task, not the
  // forced stop.
  const [stop] = actions;
  // `carryOut` turns a failed action into a toast, and `finally` ends the busy state after either
  // outcome.
  const run = (action: Action) => {
    setIsBusy(true);
    void carryOut(action).finally(() => setIsBusy(false));
  };
  return (
    <header className="flex shrink-0 items-center gap-3 border-ds-hairline-subtle-default border-b border-solid py-2 ps-4 pe-2">
      <span
        role="img"
        aria-label={t(isOnline ? 'layout.online' : 'layout.offline')}
        className={joinClassNames(
          'size-2.5 shrink-0 rounded-full',
          isOnline ? 'bg-ds-success-solid-default' : 'bg-ds-error-solid-default',
        )}
      />
      <div className="min-w-0 flex-1">
        <h1 dir="auto" className="truncate font-semibold text-ds-text-title">
          {spaceDisplayName(record.title, t, { emptyLabelKey: 'layout.remote-control-title' })}
        </h1>
        <p className="text-ds-ink-muted-default text-ds-text-base">
          {isOnline
            ? t('layout.remote-control-desktop-online')
            : t('layout.remote-control-desktop-offline-description')}
          {isOnline && isCut && ` · ${t('layout.remote-control-partial-history')}`}
        </p>
      </div>
      {stop && isAtWork && isOnline && (
        <IconButton
          size="xl"
          variant="secondary"
          label={stop.label}
          isBusy={isBusy}
          onClick={() => setAsked(stop)}
        >
          <Square aria-hidden fill="currentColor" />
        </IconButton>
      )}
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <IconButton size="xl" label={t('layout.more-actions')}>
            <Ellipsis aria-hidden />
          </IconButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          {actions.map((action) => (
            <DropdownMenuItem
              key={action.label}
              disabled={isBusy || (action.needsDesktop && !(isOnline && isAtWork))}
              className="min-h-11 text-ds-text-title"
              onSelect={() => (action.question ? setAsked(action) : run(action))}
            >
              {action.label}
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      <AlertDialog
        isOpen={asked !== null}
        title={asked?.label}
        message={asked?.question}
        confirmText={asked?.label}
        onClose={() => setAsked(null)}
        onConfirm={() => asked && run(asked)}
      />
    </header>
  );
}

/**
 * The first entry becomes the header's stop button, so keep it first. The two commands need a
 * desktop that is online and at work. The two actions for the link don't, so they stay available
 * while it is offline.
 */
function actionsOf(session: RemoteSession): Action[] {
  const control = (type: 'skip_task' | 'stop', label: string, question: string): Action => ({
    label,
    question,
    needsDesktop: true,
    act: () => session.control(type, label),
    done: translate('layout.remote-control-command-sent', { label }),
    failed: translate('layout.remote-control-control-command-failed', {
      label: label.toLocaleLowerCase(i18n.language),
    }),
  });
  return [
    control(
      'skip_task',
      translate('layout.remote-control-stop-task'),
      translate('layout.remote-control-stop-task-confirm'),
    ),
    control(
      'stop',
      translate('layout.remote-control-force-stop'),
      translate('layout.remote-control-force-stop-confirm'),
    ),
    {
      label: translate('layout.remote-control-extend-link'),
      act: session.extend,
      done: translate('layout.remote-control-link-extended'),
      failed: translate('layout.remote-control-extend-failed'),
    },
    {
      label: translate('layout.remote-control-revoke-link'),
      question: translate('layout.remote-control-revoke-confirm'),
      act: session.revoke,
      done: translate('layout.remote-control-link-revoked'),
      failed: translate('layout.remote-control-revoke-failed'),
    },
  ];
}

/**
 * Errors of the action end here, so the caller needs no handler of its own.
 */
async function carryOut({ act, done, failed }: Action): Promise<void> {
  try {
    // Called without its object, and `session.extend` and `session.revoke` were handed over as
    // bare functions, so those two have to work without `this`.
    await act();
    toast.success(done);
  } catch (error) {
    toast.error(describeRemoteFailure(error, failed));
  }
}
