import { addressesSentIn } from './addresses-in-call.ts';
import { isOnThisComputer } from './this-computer.ts';

/**
 * Returns the addresses of the sites to which a command sends something, as far as it names them openly. Those who get
 * a mail count only if `matters` says so of what they could be sent.
 */
export function sitesInCommand(
  command: string,
  matters: (text: string) => boolean = () => true,
): string[] {
  return [...new Set([...addressesSentIn(command), ...namedIn(command, matters)])];
}

/**
 * People leave out `https://`, and many programs need none. But most words with a dot are files. So a name is only a
 * site if what stands around it says so, or else its ending.
 */
function namedIn(command: string, matters: (text: string) => boolean): string[] {
  const sent = markRequested(command.replace(WEB_ADDRESS, ' '))
    .replace(STAYING_HERE, '')
    .replace(QUOTED_SHORT_SITE, ' //')
    .replace(/\\?['"]/g, '');
  // The shell leaves out "\", unless it belongs to a line break or the like. Windows takes it for "/".
  const readings = new Set([sent.replace(/\\(?![nrt])/g, ''), sent.replaceAll('\\', '/')]);
  const sendsToUsers = SENDS_TO_USERS.test(sent) && matters(withoutLogin(command));
  const copiesToUsers = COPIES_TO_USERS.test(sent);
  const found = [...[...readings].join('\n').matchAll(NAMED)].flatMap(({ groups = {} }) => {
    const { before, at, name = '', port = '', next = '' } = groups;
    const isSite = at
      ? sendsToUsers || (next === ':' && copiesToUsers)
      : before || port || looksLikeSite(name, next);
    return isSite ? [`https://${name}${port}`] : [];
  });
  // Databases and the like are on this computer, too.
  const asksWeb = /\b(?:curl|wget)\s/.test(sent);
  return [...new Set(found)].filter(
    (address) => URL.canParse(address) && (asksWeb || !isOnThisComputer(address)),
  );
}

const WEB_ADDRESS = /https?:[^\s'"]+/gi;
/** Commands that send nothing. What they name is a file or a text. */
const STAYING_HERE =
  /(?<=^|[\n;&])[ \t]*(?:cat|cd|cp|echo|grep|ls|mkdir|mv|rm|touch)\s[^\n;&|<>()$`]*(?=$|[\n;&])/g;
/** Without the quotation marks, it would look like a part of an object. With these endings, it is a file. */
const QUOTED_SHORT_SITE =
  /(['"])(?=\w{1,2}\.(?!cc|cs|db|go|js|kt|md|pl|pm|py|rb|rs|sh|so|ts)[a-z]{2}\1)/gi;

const oneOf = (...patterns: RegExp[]) => patterns.map(({ source }) => source).join('|');

/** Nothing but a site stands behind these. */
const BEFORE_SITE = oneOf(
  // As in "//bank.example" and "ftp://ann:tulips@bank.example".
  /(?<=\w\w:|^|[\s=,])\/\/(?:[^\s/@]{0,99}@)?/,
  /\/dev\/(?:tcp|udp)\//,
  // Programs, with their options.
  /\b(?:dig|host|https?|irm|iwr|nc|nslookup|ping|ssh|xh)\s+(?:(?:[-+]\S*[^\sefi]|\d+|get|post|put)\s+){0,5}/,
);
const START = oneOf(
  // Anything deeper in a path is a file.
  /(?<![\p{L}\d_/.-])/u,
  // As in "--1.2.3.4". Names may begin with "-" anyway.
  /(?<=\s--?)/,
  // Variables and commands may stand for the first part of a name.
  /(?<=[)}`]\.)/,
);
const NAME = oneOf(
  /(?:[\p{L}\d_-]+\.)+[\p{L}\d-]*\p{L}/u,
  /(?:\d{1,3}\.){3}\d{1,3}/,
  /\[[\da-f:]+\]/,
  /localhost/,
);
/** A name that goes on behind it is another one, or a part of a program. */
const END = /(?![\p{L}\d_@([-]|\.[\p{L}\d])/u.source;
/** What may be a site, with what stands around it. */
const NAMED = new RegExp(
  `(?:(?<before>${BEFORE_SITE})|(?<at>(?<=\\S)@)|${START})(?<name>${NAME})(?<port>:\\d{2,5})?${END}(?<next>[/:]?)`,
  'gimu',
);

/** To all others, a mail address is only the name of somebody who logs in. */
const SENDS_TO_USERS = /\b(?:ssh|sftp|mailx?|mutt|swaks)\s|smtp|sendmail|send-mail|mailto:/i;
const COPIES_TO_USERS = /\b(?:scp|rsync|git)\s/;
/** What only the server learns that takes the mail. */
const LOGIN = /\.login\([^()\n]*\)|\s-(?:-auth-password|ap)[\s=]+\S+/g;
const VARIABLE = /^[ \t]*(\w+)[ \t]*=[ \t]*(['"])[^'"\r\n]*\2[ \t]*$/gm;

/** Leaves out how a command logs in, with the variables that it uses for nothing else. */
function withoutLogin(command: string): string {
  const rest = command.replace(LOGIN, '');
  const uses = new Map<string, number>();
  for (const [name] of rest.matchAll(/\w+/g)) uses.set(name, (uses.get(name) ?? 0) + 1);
  return rest.replace(VARIABLE, (line, name) => (uses.get(name) === 1 ? '' : line));
}

/** Some sites look like this, too. But far more often, these are files, columns of tables and parts of objects. */
const LIKE_FILE =
  /^(?:args|document|process|self|this|window)\.|^\w{1,2}\.[a-z]{2}$|\.(?:cc|id|md|mov|pl|pm|py|rs|sh|so|to|zip)$/i;
/** Modules of programs, and where images of containers come from. Nobody reads there what others are told. */
const HARMLESS = /^(?:docker|gcr|ghcr|java|quay|scipy|skimage|socket)\.io$/i;
const COMMON_ENDINGS = new Set(
  'app biz bond buzz cfd click cloud club com cyou dev edu example fun gov icu live localhost lol net onion online org pro sbs shop site space store tech today top vip website work world xyz zone'.split(
    ' ',
  ),
);
const COUNTRIES = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' });

function looksLikeSite(name: string, next: string): boolean {
  if (LIKE_FILE.test(name)) return next === '/';
  if (HARMLESS.test(name)) return false;
  const ending = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  if (/^[a-z]{2}$/.test(ending)) return COUNTRIES.of(ending.toUpperCase()) !== undefined;
  // Neither files nor parts of objects are called like this.
  return COMMON_ENDINGS.has(ending) || /^xn--|^\d+$|[^\0-\x7f]/.test(ending);
}

const QUOTED = `'[^']*'|"(?:\\\\.|[^"\\\\])*"`;
const REQUEST = new RegExp(`\\b(?:curl|wget)\\s(?:${QUOTED}|\\\\.|[^\\n;&|<>'"\\\\])*`, 'gs');
/** Also behind others, as in "-sd". */
const SHORT_NAME = '-[a-z]*[AbcdeEFHKmoTuUwX]';
const LONG_NAME = '--(?:body|cert|cookie|data|form|header|json|key|output|post|user)[\\w-]*';
/** Each with the file, name or text behind it. What is sent to one site may name others. */
const OPTION = new RegExp(`\\s(?:${SHORT_NAME}|${LONG_NAME})(?:\\s+|=)(?:${QUOTED}|\\S+)`, 'gs');
/** Some options want a file only in one of the two programs, or only sometimes. */
const SITE = /(?<=\s['"]?)(?=[\w-]+\.)(?<!\s-(?:\w*[Oi]|-[\w-]+)\s+['"]?)/g;

/** Puts "//" before the sites that `curl` and `wget` are given, and leaves out what these are sent. */
function markRequested(command: string): string {
  return command.replace(REQUEST, (request) => request.replace(OPTION, '').replace(SITE, '//'));
}
