import { addressesSentIn } from './sent-addresses.ts';

const WORD = /(?:[^\s'"`;|&()\\]|\\.|'[^']*'|"(?:\\.|[^"\\])*")+|[`;|&()\n]/gs;
const QUOTED = /(['"])(.*?)\1|\\(.)/gs;
const END_OF_COMMAND = /^[`;|&()\n]$/;
/** They send what they are given to the first site that is named, to all, or to those with a colon. */
const CONNECTING = new Map([
  ...['ssh', 'sftp', 'nc', 'ncat', 'netcat', 'telnet', 'ftp'].map(
    (name) => [name, 'first'] as const,
  ),
  ...['curl', 'wget'].map((name) => [name, 'all'] as const),
  ...['scp', 'rsync'].map((name) => [name, 'with colon'] as const),
]);
const SITE =
  /^(?!https?:)(?:\w+:\/\/)?(?:[^\s/@]+@)?(?<host>(?:[\p{L}\d_-]+\.)+[\p{L}\d-]{2,}|\d+(?:\.\d+){3}|localhost|\[[\da-f:]+\])(?<port>:\d*)?(?<rest>[/?#:].*)?$/isu;
/** What follows these is a file, a name or a text. */
const BEFORE_VALUE =
  /^-(?:[a-z]*[AbcdeEFHKmoTuUwX]|-(?:data|form|json|header|user|output|cookie|cert|key|post|body)[\w-]*)$/;
const BEFORE_KEY = /^-[a-z]*[iF]$/;

/** Returns the addresses of the sites to which a command sends something, as far as it names them openly. */
export function sitesInCommand(command: string): string[] {
  return [...new Set([...addressesSentIn(command), ...namedTo(command)])];
}

/** People leave out `https://`. But most words with a dot are files. */
function namedTo(command: string): string[] {
  const found: string[] = [];
  let takes: string | undefined;
  let previous = '';
  for (const written of command.match(WORD) ?? []) {
    const word = written.replace(QUOTED, '$2$3');
    // Such as what follows `bash -c`.
    if (word !== written && /\s/.test(word)) found.push(...namedTo(word));
    const started = CONNECTING.get(word.replace(/^.*[\\/]|\.exe$/g, ''));
    if (END_OF_COMMAND.test(written) || started) takes = started;
    else if (takes && !isValue(previous, takes)) {
      const { host, port = '', rest = '' } = SITE.exec(word)?.groups ?? {};
      const isMeant = takes !== 'with colon' || (port + rest).includes(':');
      if (host && isMeant) found.push(`https://${host}${port.replace(/^:$/, '')}`);
      if (host && takes === 'first') takes = undefined;
    }
    previous = word;
  }
  return found.filter((address) => URL.canParse(address));
}

function isValue(previous: string, takes: string): boolean {
  return BEFORE_VALUE.test(previous) || (takes !== 'all' && BEFORE_KEY.test(previous));
}
