/**
 * The most that a Git command does: read, change this repository, or send it to another computer.
 */
export type CommandKind = 'read' | 'change' | 'publish';

interface Form {
  command: string;
  kind: CommandKind;
  /** Allowed options without a value. */
  flags?: string;
  /** Allowed options with a value, either as the next argument or after "=". */
  values?: string;
  /** How many files, branches or commits may follow. */
  names?: [least: number, most: number];
  /** What their names must look like. */
  shape?: RegExp;
}

const ANY: [number, number] = [0, Number.POSITIVE_INFINITY];
const REMOTE = /^\w[\w.-]*$/;
const LOG_FLAGS =
  '-<number> --oneline --graph --decorate --all --stat --shortstat --name-only --name-status -p --patch --merges --no-merges --reverse';
const LOG_VALUES = '-n --max-count --since --until --author --grep --date --format --pretty -S -L';
/** Their values may follow at once, as in "-n5". */
const WITH_VALUE = /^(-[nSL])(.+)$/s;

/**
 * Every command that may run. None of them can start another program, write outside the repository,
 * change its settings or discard commits. Since Git accepts abbreviated long options, only a list
 * of the allowed ones is safe.
 */
const FORMS: Form[] = [
  {
    command: 'status',
    kind: 'read',
    flags: '-s --short -b --branch -sb --porcelain --long --ignored -u -uall -uno',
    names: ANY,
  },
  { command: 'log', kind: 'read', flags: `${LOG_FLAGS} --follow`, values: LOG_VALUES, names: ANY },
  {
    command: 'show',
    kind: 'read',
    flags: LOG_FLAGS,
    values: '--date --format --pretty',
    names: ANY,
  },
  {
    command: 'diff',
    kind: 'read',
    flags: '--cached --staged --stat --shortstat --numstat --name-only --name-status -w -b',
    names: ANY,
  },
  { command: 'blame', kind: 'read', flags: '-w', values: '-L', names: [1, 2] },
  { command: 'stash', kind: 'read', names: [1, 1], shape: /^list$/ },
  {
    command: 'rev-parse',
    kind: 'read',
    flags:
      '--short --verify --abbrev-ref --show-toplevel --show-prefix --git-dir --is-inside-work-tree',
    names: ANY,
  },
  { command: 'describe', kind: 'read', flags: '--tags --always --all --long', names: ANY },
  {
    command: 'ls-files',
    kind: 'read',
    flags: '-c --cached -m --modified -d --deleted -o --others --exclude-standard',
    names: ANY,
  },
  {
    command: 'branch',
    kind: 'read',
    flags: '-a --all -r --remotes -v -vv --list --show-current',
  },
  { command: 'tag', kind: 'read', flags: '-l --list' },
  { command: 'remote', kind: 'read', flags: '-v --verbose' },

  { command: 'add', kind: 'change', flags: '-A --all -u --update', names: ANY },
  {
    command: 'commit',
    kind: 'change',
    flags: '-a --all',
    values: '-m -am --message',
    names: ANY,
  },
  {
    command: 'restore',
    kind: 'change',
    flags: '-S --staged -W --worktree',
    values: '-s --source',
    names: [1, Number.POSITIVE_INFINITY],
  },
  { command: 'branch', kind: 'change', names: [1, 2] },
  { command: 'branch', kind: 'change', flags: '-d --delete', names: [1, 1] },
  { command: 'tag', kind: 'change', flags: '-a', values: '-m --message', names: [1, 2] },
  { command: 'switch', kind: 'change', flags: '-c --create', names: [1, 2] },
  { command: 'merge', kind: 'change', flags: '--ff-only --no-ff --no-edit', names: [1, 1] },
  { command: 'merge', kind: 'change', flags: '--abort' },
  { command: 'revert', kind: 'change', flags: '--no-edit', names: [1, 1] },
  { command: 'revert', kind: 'change', flags: '--abort' },
  {
    command: 'fetch',
    kind: 'change',
    flags: '--all --tags --prune',
    names: [0, 1],
    shape: REMOTE,
  },

  // "+" and an empty source are forbidden, because they overwrite or delete branches on the remote.
  {
    command: 'push',
    kind: 'publish',
    flags: '--tags -n --dry-run',
    names: ANY,
    shape: /^\w[\w./-]*(:\w[\w./-]*)?$/,
  },
];

/** Returns null for a command that isn't allowed. */
export function kindOf(argv: string[]): CommandKind | null {
  const [command, ...rest] = argv;
  const form = FORMS.find((one) => one.command === command && fits(rest, one));
  if (!form) return null;
  // Instead of a remote's name, this could be an address or a folder anywhere.
  const [remote = 'origin'] = namesIn(rest);
  return form.kind === 'publish' && !REMOTE.test(remote) ? null : form.kind;
}

/** Returns the remote that a push names, if any. */
export function remoteOf(argv: string[]): string | undefined {
  return namesIn(argv.slice(1))[0];
}

/** Returns the branches that a push sends: those that it names, or the current one. */
export function sourcesOf(argv: string[]): string[] {
  const [, ...refs] = namesIn(argv.slice(1));
  const sources = refs.map((ref) => ref.split(':')[0] ?? ref);
  if (argv.includes('--tags')) sources.push('--tags');
  return refs.length > 0 ? sources : ['HEAD', ...sources];
}

function fits(argv: string[], { flags = '', values = '', names = [0, 0], shape }: Form): boolean {
  const isFlag = new Set(flags.split(' '));
  const takesValue = new Set(values.split(' '));
  const found: string[] = [];
  for (let index = 0; index < argv.length; index += 1) {
    const argument = argv[index] ?? '';
    if (argument === '--') {
      found.push(...argv.slice(index + 1));
      break;
    }
    if (!argument.startsWith('-')) {
      found.push(argument);
      continue;
    }
    if (isFlag.has(argument.replace(/^-\d+$/, '-<number>'))) continue;
    const [, short, attached] = WITH_VALUE.exec(argument) ?? [];
    const [option = '', ...value] = short ? [short, attached] : argument.split('=');
    if (!takesValue.has(option)) return false;
    if (value.length > 0) {
      if (!short && !option.startsWith('--')) return false;
    } else {
      index += 1;
      value.push(argv[index]);
      // If Git didn't expect a value here, it would read this one as an option.
      if (argv[index]?.startsWith('-') ?? true) return false;
    }
    // It names lines of a file.
    if (option === '-L' && !staysInside(value.join())) return false;
  }
  const [least, most] = names;
  return (
    found.length >= least &&
    found.length <= most &&
    found.every((name) => staysInside(name) && (!shape || shape.test(name)))
  );
}

function namesIn(argv: string[]): string[] {
  return argv.filter((argument) => !argument.startsWith('-'));
}

/** Two dots between the names of commits don't lead out of the folder. */
function staysInside(name: string): boolean {
  return (
    name !== '' && !/^([/\\~]|[A-Za-z]:[/\\])/.test(name) && !name.split(/[/\\:]/).includes('..')
  );
}
