/*
 * Shows the user's connectors in a picker list, in three groups: those of the gateway, the
 * built-in ones and the user's own. The items come from `useConnectors`; the composer's text and
 * the toggle handler pass straight through from the props. An empty list offers a way to the
 * connector settings.
 */
import { Server } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { CONNECTOR_DOT_ICON } from '#page/kit/brand-icons/index.ts';
import { FallbackPicture } from '#page/kit/components/fallback-picture.tsx';
import { ConnectorChip } from '../../mention-chips.tsx';
import { type PickerItem, PickerList, type PickerProps } from './picker-list.tsx';
import { useConnectors } from './use-connectors.ts';

export function ConnectorPicker(props: PickerProps) {
  const { t } = useTranslation();
  // `own` also decides the logo: it is searched by object identity, which works because
  // `PickerList` hands back the very items it was given.
  const { open, builtIn, own, isLoading } = useConnectors();
  return (
    <PickerList
      {...props}
      title={t('chat.input-attach-connectors')}
      groups={[
        { id: 'open', label: t('connectors.gateway-connectors'), items: open },
        { id: 'builtin', label: t('setting.mcp-sidebar-built-in'), items: builtIn },
        { id: 'yours', label: t('setting.your-own-mcps'), items: own },
      ]}
      renderTag={({ token }) => <ConnectorChip text={token} />}
      renderLogo={(item) =>
        own.includes(item) ? (
          <Server aria-hidden className="size-icon-md text-ds-ink-muted-default" />
        ) : (
          <Logo {...item} />
        )
      }
      loading={isLoading}
      emptyLabel={t('chat.no-connectors-added')}
      emptyActionLabel={t('chat.input-attach-manage-connectors')}
      onEmptyAction={() => openSettingsSection('connectors')}
    />
  );
}

/**
 * The dot icon is the fallback content. Its alt text is empty because the row already shows the
 * connector's name.
 */
function Logo({ iconUrl }: PickerItem) {
  return (
    <FallbackPicture src={iconUrl} className="size-icon-md object-contain">
      <img src={CONNECTOR_DOT_ICON} alt="" className="size-3" />
    </FallbackPicture>
  );
}
