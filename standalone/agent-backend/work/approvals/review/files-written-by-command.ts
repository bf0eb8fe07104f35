/** A text that stands in the command itself. It may contain the same signs. */
const HERE_DOCUMENT = /<<-?\s*(['"]?)(\w+)\1([^\n]*)\n(?:[\s\S]*?\n)??\s*\2(?=\n|$)/g;
const WRITTEN =
  /(?:(?<![=-])>{1,2}\|?|\btee\s(?:\s*-a\s)?)\s*(?!\/dev\/|&)(?:"([^"\n]+)"|'([^'\n]+)'|([^\s'"<>|;&()]+))/g;
const BRINGS_FILES =
  /\b(?:cp|ln|mv|rename|rsync)\s|\b(?:perl|sed)\s(?:[^\n;&|]*\s)?(?:-\w*i|--in-place)/;
/** In programs that stand in the command. */
const WRITES_BY_PROGRAM = /(?<!std(?:err|out)\.)write\w*\s*\(/i;

/** Whether a command copies, moves or writes files without saying openly which. */
export function changesAnyFiles(command: string): boolean {
  if (BRINGS_FILES.test(withoutTexts(command))) return true;
  return filesWrittenBy(command).length === 0 && WRITES_BY_PROGRAM.test(command);
}

/** Returns the files to which a command openly writes its output, or a text that stands in it. */
export function filesWrittenBy(command: string): string[] {
  const found = withoutTexts(command).matchAll(WRITTEN);
  return [...new Set([...found].map(([, ...names]) => names.find(Boolean) ?? ''))];
}

const withoutTexts = (command: string) => command.replace(HERE_DOCUMENT, '$3');

/** The same where the text is only printed or written. */
const KEPT_DOCUMENT =
  /^([ \t]*(?:cat|tee)\s[^\n|]*<<-?\s*(['"]?)(\w+)\2[^\n|]*)\n([\s\S]*?\n)??\s*\3(?=\n|$)/gm;
/** Up to where the shell may run something else, unless that gets them. */
const KEPT_WORDS =
  /(?<=^|[\n;&])[ \t]*(?:echo|grep|printf|git[ \t]+commit)[ \t][^\n;&|<>()$`]*(?=[\n;&>]|$)/g;

/** Leaves out the texts that a command only prints, writes or looks for. Nobody is asked for the addresses in them. */
export function withoutKeptTexts(command: string): string {
  return command
    .replace(KEPT_DOCUMENT, (whole, start: string, quote: string, _end, text = '') =>
      // The shell runs what stands in others.
      quote || !/\$\(|`/.test(text) ? start : whole,
    )
    .replace(KEPT_WORDS, ' ');
}
