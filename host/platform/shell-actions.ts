import { spawn } from 'node:child_process';
import { access, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { fill, texts } from '#host/texts/index.ts';
import { DesktopError } from './desktop-error.ts';

// Addresses are normalised and paths made absolute before another program gets them, so none can
// start with "-" and pass for an option.

/** Opens an address in the system's program for its scheme. */
export async function openAddress(address: string): Promise<void> {
  if (!URL.canParse(address)) throw new DesktopError(texts.invalidAddress);
  // `URL` keeps these in some schemes, and Windows programs split their command line at them.
  const safe = new URL(address).href.replace(/["\s]/g, encodeURIComponent);
  try {
    if (process.platform === 'win32') {
      await run(windowsProgram('System32\\rundll32.exe'), ['url.dll,FileProtocolHandler', safe]);
    } else {
      await run(opener(), [safe]);
    }
  } catch (cause) {
    // The address stays out of the message, because it may contain a sign-in code.
    throw new DesktopError(texts.noProgramForAddress, { cause });
  }
}

/** Opens a file in the system's program for its type, or a folder in the file manager. */
export async function openPath(path: string): Promise<void> {
  const place = await existing(path);
  try {
    if (process.platform === 'win32') await explore(`"${place}"`);
    else await run(opener(), [place]);
  } catch (cause) {
    throw new DesktopError(fill(texts.noProgramForPlace, place), { cause });
  }
}

export async function showInFolder(path: string): Promise<void> {
  const place = await existing(path);
  try {
    if (process.platform === 'win32') return await explore(`/select,"${place}"`);
    if (process.platform === 'darwin') return await run(opener(), ['-R', place]);
    await run('dbus-send', [
      '--session',
      '--print-reply',
      '--dest=org.freedesktop.FileManager1',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      // A comma would start another item.
      `array:string:${pathToFileURL(place).href.replaceAll(',', '%2C')}`,
      'string:',
    ]);
  } catch {
    // When no file manager can select the file, opening its folder is the next best thing.
    await openPath(dirname(place));
  }
}

/**
 * Registers `command`, followed by the address, as the system's handler for a scheme. Returns false
 * on macOS, where only installed applications can have one.
 */
export async function registerUrlScheme(scheme: string, command: string[]): Promise<boolean> {
  if (process.platform === 'darwin') return false;
  if (process.platform === 'win32') {
    const key = `HKCU\\Software\\Classes\\${scheme}`;
    const line = `${command.map(quoteForWindows).join(' ')} "%1"`;
    const add = (...value: string[]) =>
      run(windowsProgram('System32\\reg.exe'), ['add', ...value, '/f']);
    await add(key, '/ve', '/d', `URL:${scheme}`);
    await add(key, '/v', 'URL Protocol', '/d', '');
    await add(`${key}\\shell\\open\\command`, '/ve', '/d', line);
    return true;
  }

  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  const name = `${scheme}-links.desktop`;
  const file = join(data, 'applications', name);
  const entry = `[Desktop Entry]
Type=Application
Name=Quelix
Exec=${command.map(quoteForDesktopEntry).join(' ')} %u
NoDisplay=true
MimeType=x-scheme-handler/${scheme};
`;
  if ((await readFile(file, 'utf8').catch(() => null)) === entry) return true;
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, entry);
  try {
    await run('xdg-mime', ['default', name, `x-scheme-handler/${scheme}`]);
  } catch (error) {
    // If the file stayed, the next start would skip the registration.
    await rm(file, { force: true });
    throw error;
  }
  return true;
}

/** Starts a command that outlives this process. */
export function relaunch(command: string[]): Promise<void> {
  const [program = '', ...args] = command;
  return new Promise((resolve, reject) => {
    const child = startDetached(program, args);
    child.once('error', (cause) => reject(new DesktopError(texts.notRestarted, { cause })));
    child.once('spawn', () => {
      child.unref();
      resolve();
    });
  });
}

/** Some openers keep running as long as the program they started; one that fails does so quickly. */
const settledMs = 3000;

function run(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = startDetached(program, args);
    const timer = setTimeout(() => {
      child.unref();
      resolve();
    }, settledMs);
    child.once('error', (error) => {
      clearTimeout(timer);
      reject(error);
    });
    child.once('exit', (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else reject(new Error(`${program} ended with ${code ?? 'a signal'}`));
    });
  });
}

function startDetached(program: string, args: string[], verbatim = false) {
  return spawn(program, args, {
    detached: true,
    stdio: 'ignore',
    windowsHide: true,
    windowsVerbatimArguments: verbatim,
  });
}

const opener = () => (process.platform === 'darwin' ? '/usr/bin/open' : 'xdg-open');

/** Uses the full path, because Windows looks for a bare name in the current folder first. */
const windowsProgram = (name: string) => join(process.env.SystemRoot ?? 'C:\\Windows', name);

/** Explorer parses its command line in its own way, and exits with 1 on success. */
async function explore(argument: string): Promise<void> {
  const child = startDetached(windowsProgram('explorer.exe'), [argument], true);
  await new Promise((resolve, reject) => child.once('spawn', resolve).once('error', reject));
  child.unref();
}

async function existing(path: string): Promise<string> {
  const place = resolve(path);
  await access(place).catch((cause) => {
    throw new DesktopError(fill(texts.placeGone, place), { cause });
  });
  return place;
}

function quoteForWindows(argument: string): string {
  return `"${argument.replace(/(\\*)("|$)/g, (_, slashes, quote) => slashes + slashes + (quote && '\\"'))}"`;
}

/**
 * Quotes only where needed, because simple openers don't understand quotes. The file format needs
 * every backslash doubled once more.
 */
function quoteForDesktopEntry(argument: string): string {
  const text = argument.replaceAll('%', '%%');
  if (/^[\w/.:,@%+=-]+$/.test(text)) return text;
  const quoted = `"${text.replace(/["`$\\]/g, '\\$&')}"`;
  return quoted.replaceAll('\\', '\\\\').replaceAll('\n', '\\n');
}
