const WRITTEN =
  /(?:(?<![=-])>{1,2}\|?|\btee\s(?:\s*-a\s)?)\s*(?!\/dev\/|&)(?:"([^"\n]+)"|'([^'\n]+)'|([^\s'"<>|;&()]+))/g;
const BRINGS_FILES =
  /\b(?:clone|cp|g?unzip|ln|mv|pull|rename|rsync|scp|sftp|tar|wget)(?=[\s;&|)]|$)/;
/** These only do so with such an option. */
const MAY_BRING_FILES = [
  [/\b(?:perl|sed)\s/, /\s(?:-\w*i|--in-place)/],
  [/\bcurl\s/, /\s-(?:\w*[KOo]|-config|-output|-remote-name)/],
];
/** In programs that stand in the command. Looking back from the bracket takes no time in long ones. */
const WRITES_BY_PROGRAM = /\((?<=(?:extract|retrieve|(?<!std(?:err|out)\.)write)\w*\s*\()/i;

/** Whether a command copies, moves, downloads, unpacks or writes files without saying openly which. */
export function changesAnyFiles(command: string): boolean {
  const text = withoutTexts(command);
  // Quotes can stand within the name of a program, or before it, as in "env -S'cp a b'".
  const plain = `${text}\n${text.replace(/["'\\]/g, '')}`;
  const mayBring = MAY_BRING_FILES.some((signs) => signs.every((sign) => sign.test(plain)));
  if (mayBring || BRINGS_FILES.test(plain)) return true;
  return filesWrittenBy(command).length === 0 && WRITES_BY_PROGRAM.test(command);
}

/** Returns the files to which a command openly writes its output, or a text that stands in it. */
export function filesWrittenBy(command: string): string[] {
  const found = withoutTexts(command).matchAll(WRITTEN);
  return [...new Set([...found].map(([, ...names]) => names.find(Boolean) ?? ''))];
}

/** Only prints or writes the text that follows. */
const KEEPS_TEXT = /^[ \t]*(?:cat|tee)\s[^|()#<]*<<[^|()#<]*$/;
/** Up to where the shell may run something else, unless that gets them. */
const KEPT_WORDS =
  /(?<=^|[\n;&])[ \t]*(?:echo|grep|printf|git[ \t]+commit)[ \t][^\n;&|<>()$`]*(?=[\n;&>]|$)/g;

/** Leaves out the texts that a command only prints, writes or looks for. Nobody is asked for the addresses in them. */
export function withoutKeptTexts(command: string): string {
  // The shell runs what stands in texts whose end isn't in quotes.
  const isKept = (start: string, text: string) =>
    KEEPS_TEXT.test(start) && (/<<[ \t]*['"]/.test(start) || !/\$\(|`/.test(text));
  return withoutTexts(command, isKept).replace(KEPT_WORDS, ' ');
}

/** What says behind which word a text ends that begins in the next line. */
const TEXT_FOLLOWS = /(?<!<)<<[ \t]*(['"]?)(\w+)\1(?=[\s;&|>)]|$)/;

/** Leaves out texts that stand in a command itself, as in "cat > notes.txt <<END". They may contain the same signs. */
function withoutTexts(
  command: string,
  isLeftOut = (_start: string, _text: string) => true,
): string {
  if (!command.includes('<<')) return command;
  const lines = command.split('\n');
  const last = new Map(lines.map((line, index) => [line, index]));
  const rest: string[] = [];
  for (let index = 0; index < lines.length; index += 1) {
    const start = lines[index] ?? '';
    rest.push(start);
    const [, , word = ''] = TEXT_FOLLOWS.exec(start) ?? [];
    if ((last.get(word) ?? 0) <= index || !word) continue;
    const first = index + 1;
    do index += 1;
    while (lines[index] !== word);
    const text = lines.slice(first, index);
    if (!isLeftOut(start, text.join('\n'))) rest.push(...text);
  }
  return rest.join('\n');
}
