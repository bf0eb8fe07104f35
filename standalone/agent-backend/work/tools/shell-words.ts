import { homedir } from 'node:os';

/** A word of a command, as its program gets it. */
export interface Word {
  text: string;
  /** Whether the shell puts the names of all files in its place that fit it. */
  isPattern: boolean;
}

/** A program with its arguments. */
export interface SimpleCommand {
  words: Word[];
  /** The files that it gets as input. */
  inputs: Word[];
  /** The files into which the shell writes its output. */
  outputs: Word[];
  /** What stands between it and the one before. */
  after: '' | ';' | '&&' | '||' | '|';
}

const oneOf = (...tokens: RegExp[]) =>
  new RegExp(tokens.map(({ source }) => source).join('|'), 'uy');

/** Whoever writes more than this hardly only looks around. */
const LONGEST = 5000;
/** Braces multiply them. */
const MOST_FORMS = 100;

/** These mean something else within a word. The number belongs to a redirection. */
const BEFORE_WORD = oneOf(/(?<nothing>#[^\n]*|\d(?=[<>]))/, /(?<home>~(?![^/\s;|&]))/);
const TOKEN = oneOf(
  /(?<nothing>\\\n)/,
  // These redirections change no file.
  /(?<end>[ \t]+|(?:>>?|<)[ \t]*\/dev\/null(?![^\s;|&])|>&[12](?![^\s;|&]))/,
  /(?<input><(?![<>&(])[ \t]*)/,
  /(?<output>>>?(?![>&(|])[ \t]*)/,
  /(?<operator>&&|\|\||[;|\n])/,
  /'(?<exact>[^']*)'/,
  /"(?<quoted>(?:[^"$`\\]|\\[\s\S]|\$(?=["\s|)/?]))*)"/,
  /\\(?<escaped>[^\n])/,
  // Without a comma or two dots, braces are only text.
  /(?<plain>[\p{L}\p{M}\d_.,:=+@/%^!-]|(?<=[\p{L}\p{M}\d_^])~|(?<=@)\{[\w/]+\}|\$(?![^\s|;&]))/u,
  /\{(?<choices>[\w./-]*(?:,[\w./-]*)+)\}/,
  // How the last command has ended is a number.
  /(?<pattern>[*?[\]]|\$\?)/,
);

/** Returns the parts of a command for bash and its like. Null if it may mean more than its words say. */
export function readCommands(command: string): SimpleCommand[] | null {
  if (command.length > LONGEST) return null;
  const all: SimpleCommand[] = [];
  let after: SimpleCommand['after'] = '';
  const nothing = () => ({ words: [] as Word[], inputs: [] as Word[], outputs: [] as Word[] });
  let current = nothing();
  /** What the next word is. */
  let kind: keyof typeof current = 'words';
  /** All that the current word can become. */
  let forms: string[] = [];
  let isPattern = false;
  function endWord(): void {
    // A single bracket is the program that is also called "test", or its end.
    const all = forms.map((text) => ({ text, isPattern: isPattern && !/^[[\]]$/.test(text) }));
    current[kind].push(...all);
    if (all.length > 0) kind = 'words';
    forms = [];
    isPattern = false;
  }
  for (let index = 0; index < command.length; ) {
    const find = (token: RegExp) => {
      token.lastIndex = index;
      return token.exec(command);
    };
    const found = (forms.length === 0 && find(BEFORE_WORD)) || find(TOKEN);
    if (!found) return null;
    // Some shells take any number there for a part of the redirection, others for a word.
    if (/^[<>]/.test(found[0]) && forms.some((form) => /^\d+$/.test(form))) return null;
    index += found[0].length;
    const { home, exact, quoted, escaped, plain, choices, pattern } = found.groups ?? {};
    const { end, input, output, operator } = found.groups ?? {};
    const unquoted = quoted?.replace(/\\(?:\n|([$`"\\]))/g, '$1');
    const text = exact ?? unquoted ?? escaped ?? plain ?? pattern ?? (home && homedir());
    // Some shells take the braces for a part of the name.
    const either = choices === undefined ? [text] : [...choices.split(','), `{${choices}}`];
    // The shell leaves out a word of which nothing remains.
    if (forms.length === 0 && choices !== undefined && either.includes('')) return null;
    if (either[0] !== undefined) {
      const before = forms.length > 0 ? forms : [''];
      if (before.length * either.length > MOST_FORMS) return null;
      forms = before.flatMap((form) => either.map((one) => form + one));
    }
    isPattern ||= pattern !== undefined || quoted?.includes('$?') === true;
    if (end || input || output || operator) endWord();
    if (kind !== 'words' && (input || output || operator)) return null;
    if (input) kind = 'inputs';
    if (output) kind = 'outputs';
    if (!operator) continue;
    if (current.words.length > 0) {
      all.push({ ...current, after });
      current = nothing();
      after = operator === '\n' ? ';' : (operator as SimpleCommand['after']);
    } else if (operator !== '\n') return null;
  }
  endWord();
  if (kind !== 'words') return null;
  const { words, inputs, outputs } = current;
  if (words.length > 0) all.push({ ...current, after });
  else if (after !== ';' || inputs.length + outputs.length > 0) return null;
  return all;
}
