import type { DesktopApi } from '#bridge/contract.ts';
import { isRemoteFile } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { type ReadAsset, remoteAssetReader } from '../preview/remote-assets.ts';
import { embedAssets } from './report-assets.ts';
import {
  CALLS_SCRIPT,
  deferInlineScripts,
  FOCUS_SCRIPT,
  LINKS_SCRIPT,
  repairTemplateBraces,
  STORAGE_SCRIPT,
} from './report-scripts.ts';

const SYSTEM_FONTS = `
  *, *::before, *::after { font-family: -apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif !important }
  code, pre, kbd, samp { font-family: ui-monospace, SFMono-Regular, Menlo, Monaco, Consolas, "Liberation Mono", "Courier New", monospace !important }`;

/** Whether the text tries to reach the host. It couldn't, but no honest report would try. */
export function hasForbiddenContent(html: string): boolean {
  return /\bdesktopIpc\b/i.test(html);
}

interface Options {
  /** Absent where the page can't reach the computer. */
  desktopApi?: Pick<DesktopApi, 'readFileAsDataUrl'>;
  /** The user has allowed content from outside, and with it the report's own fonts. */
  hasConsent: boolean;
  /** Told the path or address of each file that the report embeds. */
  beforeReading?(place: string): Promise<void>;
}

/** Makes the HTML of a report work in a frame without an origin. */
export async function prepareReport(
  file: LoadedFile,
  { desktopApi, hasConsent, beforeReading }: Options,
): Promise<string> {
  const report = new DOMParser().parseFromString(file.content ?? '', 'text/html');
  for (const rule of report.querySelectorAll('meta[http-equiv]')) {
    if (/^(content-security-policy|refresh)$/i.test(rule.getAttribute('http-equiv') ?? '')) {
      rule.remove();
    }
  }
  repairTemplateBraces(report);
  if (isRemoteFile(file)) {
    const read = remoteAssetReader(file, beforeReading);
    if (read) await embedAssets(report, read);
  } else if (desktopApi) {
    if (beforeReading) await findAssets(report, file.path, desktopApi, beforeReading);
    await embedModules(report, localAssetReader(file.path, desktopApi));
    setBase(report, localFolderAddress(file.path));
  }
  deferInlineScripts(report);

  const support = report.createElement('script');
  const scripts = [STORAGE_SCRIPT, FOCUS_SCRIPT];
  if (!desktopApi) scripts.push(LINKS_SCRIPT, CALLS_SCRIPT);
  support.textContent = scripts.join(';');
  report.head.prepend(support);
  if (!hasConsent) {
    const fonts = report.createElement('style');
    fonts.textContent = SYSTEM_FONTS;
    report.head.prepend(fonts);
  }
  const doctype = report.doctype ? new XMLSerializer().serializeToString(report.doctype) : '';
  return doctype + report.documentElement.outerHTML;
}

/** The host serves a report's files to its frame, but no frame without an origin may load a module. */
async function embedModules(report: Document, read: ReadAsset): Promise<void> {
  const modules = [...report.querySelectorAll('script[type=module i][src]')];
  await Promise.all(
    modules.map(async (script) => {
      const reference = script.getAttribute('src') ?? '';
      if (/^(\/\/|[a-z][a-z\d+.-]*:)/i.test(reference)) return;
      const address = await read(reference).catch(() => reference);
      script.setAttribute('src', address);
    }),
  );
}

function localAssetReader(
  path: string,
  { readFileAsDataUrl }: Pick<DesktopApi, 'readFileAsDataUrl'>,
): ReadAsset {
  return async (reference) => readFileAsDataUrl(localAssetPath(path, reference));
}

/** The frame will ask the host for them. Only style sheets are read, because they name further ones. */
async function findAssets(
  report: Document,
  path: string,
  { readFileAsDataUrl }: Pick<DesktopApi, 'readFileAsDataUrl'>,
  beforeReading: (path: string) => Promise<void>,
): Promise<void> {
  await embedAssets(report.cloneNode(true) as Document, async (reference) => {
    const asset = localAssetPath(path, reference);
    await beforeReading(asset);
    return /\.css$/i.test(asset) ? readFileAsDataUrl(asset) : reference;
  });
}

function localAssetPath(reportPath: string, reference: string): string {
  const folder = localFolderAddress(reportPath).replace('localfile:', 'https:');
  const { pathname } = new URL(reference, folder);
  return decodeURIComponent(pathname).replace(/^\/(?=[a-z]:)/i, '');
}

function setBase(report: Document, address: string): void {
  const base = report.querySelector('base') ?? report.createElement('base');
  base.setAttribute('href', address);
  report.head.prepend(base);
}

/** From which the host serves what a file's relative references name. */
function localFolderAddress(path: string): string {
  const folder = path
    .replaceAll('\\', '/')
    .replace(/[^/]*$/, '')
    .replace(/^\/*/, '/');
  return `localfile://preview${folder.split('/').map(encodeURIComponent).join('/')}`;
}
