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
export function markRequested(command: string): string {
  return command.replace(REQUEST, (request) => request.replace(OPTION, '').replace(SITE, '//'));
}
