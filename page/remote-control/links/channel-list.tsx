/*
 * Lists the channels for steering the Space: remote control, which works, and others that are only
 * announced. RemoteControlRow reads the link store and the Space store to choose between a note, a
 * badge and a start button, and hands creation to createLink. It doesn't take a result back: a new
 * link reaches the row through the link store, which turns the button into the badge. ChannelRow
 * gives all rows the same layout.
 */
import { LoaderCircle, RadioTower } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isNonLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { LARK_ICON, TELEGRAM_ICON, WHATSAPP_ICON } from '#page/kit/brand-icons/index.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { useLinkStore } from './active-links.ts';
import { createLink } from './create-link.ts';

/**
 * Pairs of a text key and a logo. The key also serves as the React key, so it must not occur
 * twice.
 */
const LATER_CHANNELS = [
  ['layout.channels-telegram', TELEGRAM_ICON],
  ['layout.channels-lark', LARK_ICON],
  ['layout.channels-whatsapp', WHATSAPP_ICON],
] as const;

/** The ways in which the Space can be steered from elsewhere. */
export function ChannelList() {
  const { t } = useTranslation();
  return (
    <ul className="flex flex-col gap-2">
      <RemoteControlRow />
      <li aria-hidden className="my-1 border-ds-hairline-subtle-default border-t border-solid" />
      {LATER_CHANNELS.map(([name, logo]) => (
        <ChannelRow
          key={name}
          isDisabled
          icon={<img src={logo} alt="" className="size-icon-md opacity-60" />}
          name={t(name)}
        >
          <Badge variant="secondary" size="sm" className="text-ds-ink-muted-default">
            {t('layout.dispatch-coming-soon')}
          </Badge>
        </ChannelRow>
      ))}
    </ul>
  );
}

function RemoteControlRow() {
  const { t } = useTranslation();
  const [isCreating, setIsCreating] = useState(false);
  const hasLinks = useLinkStore((state) => state.activeRemoteControlSessions.length > 0);
  // Having no active Space doesn't count as unavailable. The button then stays, and createLink
  // answers the click with a message instead of a link.
  const isUnavailable = useSpaceStore(
    ({ activeSpaceId, spaces }) =>
      activeSpaceId !== null && !isNonLegacySpace(spaces[activeSpaceId]),
  );
  // Links that exist outweigh an unsuitable Space: the row then shows that it is connected, not
  // that it is unavailable.
  const isDisabled = isUnavailable && !hasLinks;
  const start = () => {
    setIsCreating(true);
    // Resets the button however the attempt ends. createLink shows its own messages for refusals
    // and failures, so nothing is awaited or reported here.
    void createLink().finally(() => setIsCreating(false));
  };
  return (
    <ChannelRow
      isDisabled={isDisabled}
      hasBorder={hasLinks}
      icon={<RadioTower aria-hidden className="size-icon-md" />}
      name={t('layout.workspace-work-with-remote-control')}
    >
      {isDisabled ? (
        <span className="text-ds-ink-muted-default text-ds-text-meta">
          {t('layout.dispatch-unavailable')}
        </span>
      ) : hasLinks ? (
        <Badge variant="secondary" tone="success" size="sm">
          {t('layout.dispatch-connected')}
        </Badge>
      ) : (
        <Button size="sm" variant="secondary" isBusy={isCreating} onClick={start}>
          {isCreating && <LoaderCircle aria-hidden className="animate-spin" />}
          {t('layout.dispatch-start')}
        </Button>
      )}
    </ChannelRow>
  );
}

interface ChannelRowProps {
  icon: ReactNode;
  name: string;
  isDisabled?: boolean;
  hasBorder?: boolean;
  /** Stands at the end of the row. */
  children: ReactNode;
}

/**
 * isDisabled changes only the look of the row. Whether something in it can be clicked depends on
 * the children, which is why RemoteControlRow leaves out its button when disabled. The border is
 * transparent rather than absent, so a row keeps its size when a link is added.
 */
function ChannelRow({ icon, name, isDisabled, hasBorder, children }: ChannelRowProps) {
  return (
    <li
      className={joinClassNames(
        'flex min-h-[52px] items-center gap-3 rounded-card border border-solid px-3',
        hasBorder ? 'border-ds-hairline-default-default' : 'border-transparent',
        isDisabled && 'cursor-not-allowed text-ds-ink-muted-default',
      )}
    >
      <span className="flex size-8 shrink-0 items-center justify-center">{icon}</span>
      <span className="min-w-0 flex-1 truncate font-medium text-ds-text-body-large">{name}</span>
      {children}
    </li>
  );
}
