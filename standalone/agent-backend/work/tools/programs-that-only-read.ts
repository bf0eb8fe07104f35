import type { Word } from './shell-words.ts';

/**
 * What a program may be given so that it only reads the files that are named, and prints what it finds. Whatever isn't
 * listed may write, start another program, follow links or lead elsewhere.
 */
interface Use {
  /** Options that are a single word. */
  options?: RegExp;
  /** Options whose value is the next word. */
  valued?: RegExp;
  /** What the first other word looks like if it is no file, such as a text to look for. */
  text?: RegExp;
  /** With these options, that word is a file nevertheless. */
  isFileWith?: RegExp;
  /** What all words together look like, with a zero between them. */
  all?: RegExp;
  /** How many files it reads at most. Some programs write to the next one. */
  most?: number;
  /** Whether its words aren't files. */
  takesNoFiles?: boolean;
  /** Whether it reads what is in a folder, even through links. */
  needsFiles?: boolean;
  /** Whether "--" doesn't keep it from reading options behind that. */
  readsOnAfterEnd?: boolean;
  /** What it adds to the name of a file that it doesn't find. */
  endings?: string[];
}

const ANY = /^/;
const VERSION: Use = { all: /^--version$/, options: ANY };
const PYTHON: Use = { all: /^(?:--version|-V)$/, options: ANY };
const LIST: Use = {
  options:
    /^-[1ABCFGRSUXacdfghiklmnopqrstux]+$|^--(?:color(?:=\w+)?|full-time|group-directories-first)$/,
};
const SUM: Use = { options: /^-[bt]$/ };
/** Prints what it is told, or something about this computer. */
const NO_FILES: Use = { takesNoFiles: true };

/** Options of `grep` and `rg` whose value is a text, a number or the kind of files. */
const GREP_FLAGS = 'EFGHIPTUZabchilnoqrsvwxyz';
const RG_FLAGS = 'FHINPSUabchilnopqsuvwx0.';
const GREP: Use = {
  options: new RegExp(
    `^-[${GREP_FLAGS}]*(?:[${GREP_FLAGS}]|[ABCm]?\\d+|e.+)$|^--(?:(?:colou?r|include|exclude|exclude-dir|context|max-count)=.*|colou?r|count|extended-regexp|files-with-matches|fixed-strings|ignore-case|line-number|no-filename|only-matching|recursive|with-filename|word-regexp)$`,
    's',
  ),
  valued: new RegExp(`^-[${GREP_FLAGS}]*[ABCem]$|^--(?:include|exclude|exclude-dir)$`),
  text: ANY,
  isFileWith: new RegExp(`^-[${GREP_FLAGS}]*e`),
};

const USES = new Map(
  Object.entries<Use>({
    '[': { all: /^(?:!\0)?-[defhLnrswxz]\0[^\0]*\0\]$/, options: ANY },
    awk: {
      options: /^-F.+$/s,
      valued: /^-F$/,
      // Finds plain words, compares, and prints parts of lines. Anything else could write or start something.
      text: /^(?:\s*(?:END|\/[\w .-]+\/))?[\s\d$NRF<>=!&|]*(?:\{\s*print(?:[\s\d,$NRF]|"(?:[^"\\]|\\[nt])*")*\}\s*)?$/,
    },
    basename: { takesNoFiles: true, options: /^-[as]$/ },
    cat: { options: /^-[AETbenstuv]+$/ },
    cksum: {},
    cmp: { options: /^-[bls]+$/ },
    column: { options: /^-t$|^-s.+$/, valued: /^-s$/ },
    comm: { options: /^-[123]+$/ },
    command: { all: /^-v\0/, options: /^-v$/, takesNoFiles: true },
    cut: { options: /^-[bcdf].+$|^-s$|^--complement$/s, valued: /^-[bcdf]$/ },
    // Other words would set the clock.
    date: {
      all: /^(?:(?:-[uR]|-I\w*|--utc|--iso-8601(?:=\w+)?|--?d(?:ate)?[=\0][^\0]*|\+[^\0]*)(?:\0|$))*$/,
      options: ANY,
      takesNoFiles: true,
    },
    df: { takesNoFiles: true, options: /^-[Thik]+$/ },
    diff: {
      options:
        /^-[abBcdeEinpqstTuwyZ]+$|^-[UC]\d+$|^--(?:brief|colou?r(?:=\w+)?|side-by-side|unified=\d+)$/,
      needsFiles: true,
    },
    dir: LIST,
    dirname: NO_FILES,
    du: { options: /^-[achkms]+(?:d\d*)?$|^-d\d*$|^--max-depth=\d+$/ },
    echo: { takesNoFiles: true, options: ANY },
    egrep: GREP,
    false: {},
    file: { options: /^-[bi]+$|^--(?:brief|mime|mime-type)$/ },
    find: {
      options:
        /^-(?:a|and|daystart|depth|empty|false|ls|mount|not|o|or|print|print0|prune|quit|true|xdev)$/,
      valued:
        /^-(?:group|i?name|i?path|i?regex|maxdepth|mindepth|mmin|mtime|newermt|perm|printf|regextype|size|type|user)$/,
      readsOnAfterEnd: true,
    },
    free: { options: /^-[bghkmt]+$/, most: 0 },
    gcc: VERSION,
    grep: GREP,
    head: {
      options: /^-[qv]*(?:[cn]?-?\d+[kKM]?|[qv])$|^--(?:lines|bytes)=-?\d+$/,
      valued: /^-[qv]*[cn]$/,
    },
    id: { takesNoFiles: true, options: /^-[Ggnru]+$/ },
    jq: {
      options: /^-[CMScejnrs]+$|^--(?:compact-output|raw-output|slurp|sort-keys|tab)$/,
      // It can read other files, and the environment.
      text: /^(?!.*(?:\b(?:env|ENV|import|include|modulemeta|get_search_list)\b|\$__))/s,
    },
    ls: LIST,
    make: VERSION,
    md5sum: SUM,
    nl: { options: /^-b[ant]$/ },
    node: { all: /^(?:--version|-v)$/, options: ANY },
    nproc: { most: 0 },
    od: { options: /^-[abcdox]+$|^-A[dnox]$|^-t\w+$|^-[Nj]\d+$/, valued: /^-[ANjt]$/ },
    paste: { options: /^-s$|^-d.+$/s, valued: /^-d$/ },
    // It also takes addresses of web sites, but not as paths.
    pdfinfo: {},
    pdftotext: {
      // Without the last sign, it writes a file.
      all: /^(?:-(?:layout|raw|nopgbrk|[fl]\0\d+)\0)*[^-\0][^\0]*\0-$/,
      options: /^-(?:layout|raw|nopgbrk|[fl])$/,
    },
    // Other formats set variables of the shell, such as the one that says where its programs are.
    printf: { all: /^(?!-)(?:[^%\0]|%-?\d*[ds%])*(?:\0|$)/, options: ANY, takesNoFiles: true },
    pwd: { most: 0 },
    // Asked with a small letter, it starts, and runs what it finds in the folder.
    python: PYTHON,
    python3: PYTHON,
    readlink: { options: /^-[efm]$/ },
    realpath: {},
    rg: {
      options: new RegExp(
        `^-[${RG_FLAGS}]*(?:[${RG_FLAGS}]|[ABCMdegmtT].+)$|^--(?:(?:after-context|before-context|colou?r|context|glob|iglob|max-columns|max-count|max-depth|regexp|sort|type|type-not)=.*|count|files|files-with-matches|fixed-strings|heading|hidden|ignore-case|json|line-number|multiline|no-filename|no-heading|no-ignore|no-line-number|no-messages|only-matching|pcre2|smart-case|stats|type-list|with-filename|word-regexp)$`,
        's',
      ),
      valued: new RegExp(
        `^-[${RG_FLAGS}]*[ABCMTdegmt]$|^--(?:after-context|before-context|colou?r|context|glob|iglob|max-columns|max-count|max-depth|regexp|sort|type|type-not)$`,
      ),
      text: ANY,
      isFileWith: new RegExp(`^-[${RG_FLAGS}]*e|^--(?:regexp|files$|type-list)`),
    },
    sed: {
      options: /^-n$/,
      text: /^\s*(?:\d+(?:,(?:\d+|\$))?|\$)p(?:;\s*(?:\d+(?:,(?:\d+|\$))?|\$)p)*;?\s*$/,
      all: /^-n\0/,
    },
    seq: NO_FILES,
    sha1sum: SUM,
    sha256sum: SUM,
    sha512sum: SUM,
    shasum: { options: /^-a\d+$/, valued: /^-a$/ },
    sleep: NO_FILES,
    sort: {
      options: /^-[MRVbdfghinrsuz]*(?:[MRVbdfghinrsuz]|k\d[\d.,bdfghinrRMV]*|t.+)$/s,
      valued: /^-[MRVbdfghinrsuz]*[kt]$/,
    },
    stat: { options: /^-c.+$|^--(?:format|printf)=.*$/s, valued: /^-c$/ },
    tac: {},
    tail: {
      options: /^-[qv]*(?:[cn]?[+-]?\d+[kKM]?|[qv])$|^--(?:lines|bytes)=[+-]?\d+$/,
      valued: /^-[qv]*[cn]$/,
    },
    // It starts what unpacks the archive, and takes a colon for the end of a computer's name.
    tar: { all: /^-?[Jjvz]*t[Jjvz]*f\0[^-\0:][^\0:]*(?:\0[^-\0][^\0]*)*$/, options: ANY },
    test: { all: /^(?:!\0)?-[defhLnrswxz]\0[^\0]*$/, options: ANY },
    tr: { takesNoFiles: true, options: /^-[cds]+$/ },
    tree: {
      options: /^-[ACDFJNQSUXacdfghinpqrstuv]+$|^-L\d+$|^--(?:dirsfirst|du|gitignore|noreport)$/,
      valued: /^-[ACDFNQSUacdfghinpqrstuv]*[ILP]$/,
    },
    true: {},
    type: { takesNoFiles: true, options: /^-[apt]+$/ },
    uname: { options: /^-[amnoprsv]+$/, most: 0 },
    uniq: { options: /^-[Dcdiu]+$/, most: 1 },
    // Without one of these letters, it unpacks the archive. It looks for several if there are signs of a pattern.
    unzip: {
      all: /^-q*[Zlpv][1qv]*\0[^-\0*?[\\][^\0*?[\\]*(?:\0[^-\0][^\0]*)*$/,
      options: ANY,
      endings: ['.zip', '.ZIP'],
    },
    uptime: { most: 0 },
    wc: { options: /^-[Lclmw]+$/ },
    which: { takesNoFiles: true, options: /^-a$/ },
    whoami: { most: 0 },
    xxd: { options: /^-[bpu]$|^-[clgs]\d+$/, valued: /^-[clgs]$/, most: 1 },
  }),
);

export interface Reading {
  files: Word[];
  /** Whether folders aren't allowed among them. */
  needsFiles?: boolean;
}

/** Returns which files a program reads. Null if it may do more than read them and print something. */
export function readingOf(program: string, words: Word[]): Reading | null {
  const use = USES.get(program);
  if (!use) return null;
  const { options, valued, text, isFileWith, all, most = Number.POSITIVE_INFINITY } = use;
  // A pattern could become any number of words.
  if ((all || use.most !== undefined) && words.some(({ isPattern }) => isPattern)) return null;
  const texts = words.map((word) => word.text);
  if (all && !all.test(texts.join('\0'))) return null;
  const files: Word[] = [];
  let needsText = text !== undefined && !texts.some((word) => isFileWith?.test(word));
  let mayBeOption = true;
  let isFirst = true;
  for (let index = 0; index < words.length; index += 1) {
    let word = words[index] as Word;
    if (mayBeOption && /^-./.test(word.text)) {
      if (word.text === '--' && !use.readsOnAfterEnd) mayBeOption = false;
      if (!mayBeOption || options?.test(word.text)) continue;
      index += 1;
      const value = words[index];
      if (!valued?.test(word.text) || !value) return null;
      // Some programs read no more options after the first other word.
      if (isFirst && !value.isPattern) continue;
      word = value;
    }
    isFirst = false;
    if (needsText) {
      if (word.isPattern || !text?.test(word.text)) return null;
      needsText = false;
    } else files.push(word);
  }
  if (files.length > most) return null;
  const others = (use.endings ?? []).flatMap((ending) =>
    files.map((file) => ({ ...file, text: file.text + ending })),
  );
  return { files: use.takesNoFiles ? [] : [...files, ...others], needsFiles: use.needsFiles };
}
