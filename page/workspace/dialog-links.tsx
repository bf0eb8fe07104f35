import { type ReactNode, use, useMemo } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { MarkdownContext, type MarkdownSurroundings } from '#page/kit/markdown/surroundings.ts';

interface Props {
  onClose(): void;
  children: ReactNode;
}

/**
 * Closes the dialog when the user follows a link in its text. What the link opens in the session's
 * preview would be hidden otherwise.
 */
export function DialogLinks({ onClose, children }: Props) {
  const { desktopApi } = useHost();
  const surroundings = use(MarkdownContext);
  const links = useMemo<MarkdownSurroundings>(() => {
    const { openFile, openAddress } = surroundings;
    return {
      ...surroundings,
      openFile:
        openFile &&
        ((path) => {
          onClose();
          openFile(path);
        }),
      openAddress(address) {
        // An ordinary browser opens a page of its own.
        if (desktopApi) onClose();
        openAddress(address);
      },
    };
  }, [surroundings, desktopApi, onClose]);
  return <MarkdownContext value={links}>{children}</MarkdownContext>;
}
