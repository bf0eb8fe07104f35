import { History } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useSaveEntry, type WorkspaceSavePoint } from '#page/files/index.ts';
import { findShortcut, formatShortcutKeys } from '#page/kit/components/shortcut-keys.ts';
import { detectPlatform } from '#page/kit/platform.ts';
import { Row } from './space-selector-row.tsx';

interface Props {
  savePoint: WorkspaceSavePoint;
  onOpenHistory: () => void;
  /** Closes the menu before the action. */
  closeThen: (action: () => void) => () => void;
}

/** Saves a version of the Space's files, and leads to the earlier ones. */
export function VersionRows({ savePoint, onOpenHistory, closeThen }: Props) {
  const { t } = useTranslation();
  const { text, Icon, isBusy, isSelectable, isEnabled, select } = useSaveEntry(savePoint);
  // While it saves, the row tells so.
  const choose = isEnabled ? select : closeThen(select);
  const keys = findShortcut(detectPlatform(), 'save-point')?.keys ?? [];
  return (
    <>
      <Row
        Icon={Icon}
        isBusy={isBusy}
        aria-disabled={!isSelectable}
        shortcut={isEnabled ? formatShortcutKeys(keys) : undefined}
        onClick={isSelectable ? choose : undefined}
      >
        {text}
      </Row>
      {isEnabled && (
        <Row Icon={History} onClick={closeThen(onOpenHistory)}>
          {t('layout.workspace-version-history')}
        </Row>
      )}
    </>
  );
}
