import { LoaderCircle } from 'lucide-react';
import { useEffect, useState } from 'react';
import { isWebMode } from '#page/foundation/host.tsx';
import { isRemoteFile } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { PaneNotice } from './pane-notice.tsx';
import { UnshowableNotice } from './unshowable-notice.tsx';

export function PdfPreview({ file }: { file: LoadedFile }) {
  const { name, content = '' } = file;
  // No frame of the window may go to an outside address, so the page fetches the file.
  const mustFetch = isRemoteFile(file) && !isWebMode();
  /** The address of the fetched bytes; null if there are none. */
  const [fetched, setFetched] = useState<string | null>();
  useEffect(() => {
    if (!mustFetch) return;
    const loading = new AbortController();
    let address: string | undefined;
    fetch(content, { signal: loading.signal })
      .then(async (response) => {
        if (!response.ok) throw new Error(`HTTP ${response.status}`);
        const bytes = await response.arrayBuffer();
        if (loading.signal.aborted) return;
        address = URL.createObjectURL(new Blob([bytes], { type: 'application/pdf' }));
        setFetched(address);
      })
      .catch((error) => {
        if (loading.signal.aborted) return;
        console.error('Failed to load a PDF:', error);
        setFetched(null);
      });
    return () => {
      loading.abort();
      if (address) URL.revokeObjectURL(address);
    };
  }, [mustFetch, content]);

  const address = mustFetch ? fetched : content;
  if (address === null) return <UnshowableNotice />;
  if (!address) return <PaneNotice icon={LoaderCircle} isSpinning role="status" />;
  // Beside the thumbnails, which can still be opened, there would be little room for the page.
  const opened = `${address}#navpanes=0`;
  return <iframe src={opened} title={name} className="size-full min-h-0 flex-1" />;
}
