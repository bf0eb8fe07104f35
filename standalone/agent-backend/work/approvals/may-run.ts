import { basename, extname } from 'node:path';

/** Programs run these only if they are told to. Any other file may be part of a program. */
const DOCUMENT =
  /(?<!^cmakelists)\.(css|csv|docx|gif|html?|jpe?g|log|md|mp[34]|od[pst]|pdf|png|pptx|rst|svg|tsv|txt|webp|xlsx)$/;
/** Parts of commands that can hand any file to a program without naming it. */
export const INDIRECT = /[*?[{$`]|\bxargs\b/;
/** Commands that run nothing that is in the folder. */
const TAME =
  /^(cat|cd|chmod|cp|date|df|diff|du|echo|file|grep|head|hostname|ln|ls|mkdir|mv|pwd|rm|rmdir|sleep|stat|tail|touch|uname|wc|whoami)(\s[^<>()$`]*)?$|^([\w-]+ --version|(node|npm) -v)$/;

/** A redirection that only says where messages go. */
const NOWHERE = /\b[12]?>\s?(?:\/dev\/null|&[12])(?![^\s;|&])/g;

export function isDocument(path: string): boolean {
  return DOCUMENT.test(basename(path).toLowerCase());
}

/** Whether a command might run what is in a file. True if that isn't certain. */
export function mayRun(command: string, path: string): boolean {
  const name = basename(path).toLowerCase();
  const text = command
    .toLowerCase()
    .replace(/["'\\]/g, '')
    .replace(NOWHERE, ' ');
  const parts = text.split(/[;&|\r\n]/).map((part) => part.trim());
  // Windows looks for programs in the folder first.
  const isTame = (part: string) =>
    TAME.test(part) && part.split(/\s/, 1)[0] !== basename(name, extname(name));
  if (parts.every((part) => !part || isTame(part))) return false;
  return !isDocument(path) || INDIRECT.test(text) || text.includes(name);
}
