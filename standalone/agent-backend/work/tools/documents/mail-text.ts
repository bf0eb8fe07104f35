import PostalMime, { decodeWords } from 'postal-mime';

const SHOWN_HEADERS = ['from', 'to', 'cc', 'date', 'subject'];
/** Styles and comments would only hide the words of a mail that has no plain text. */
const LOOKS = /<(style|script|head)\b.*?<\/\1>|<!--.*?-->|\s(style|class|width|height)="[^"]*"/gis;
/** In characters. Longer plain texts say what the mail is about. */
const LONGEST_EXCUSE = 500;
/** How much more the formatted text then says. */
const SEVERAL_TIMES = 3;

/** Returns what a saved mail says, and the files that came with it. */
export async function readMail(bytes: Buffer) {
  const { headers, text = '', html = '', attachments } = await PostalMime.parse(bytes);
  const shown = headers.filter(({ key }) => SHOWN_HEADERS.includes(key));
  const lines = shown.map(({ originalKey, value }) => `${originalKey}: ${decodeWords(value)}`);
  return {
    text: [...lines, '', chooseText(text.trim(), html.replace(LOOKS, '').trim())].join('\n'),
    attached: attachments.map(({ filename, content }) => ({
      name: filename ?? '',
      content: Buffer.from(content as ArrayBuffer),
    })),
  };
}

/** The plain text of some mails says only that the reader's program can't show the formatted one. */
function chooseText(plain: string, html: string): string {
  const length = lengthOf(plain);
  if (!plain || length > LONGEST_EXCUSE) return plain || html;
  return lengthOf(html.replace(/<[^>]*>/g, '')) > length * SEVERAL_TIMES ? html : plain;
}

/** Without addresses, which can be far longer than what is said beside them. */
function lengthOf(text: string): number {
  return text.replace(/https?:\S+/g, '').replace(/(\s|&nbsp;)+/g, ' ').length;
}
